import { isReservedTag } from '#shared/tags.ts'
import { isTriageLabelName, type TriageLabels } from '../../data/triage.ts'
import { AVAILABLE_TAGS, carriesTag, MAX_LIBRARY_TAGS } from '../../data/userTags.ts'

/** The tags that the recording hasn't got yet: the library's, then the app's while the library has room for them. */
export function offeredTags(libraryTags: readonly string[], own: readonly string[], typed: string) {
  const wanted = typed.trim().toLowerCase()
  const hasRoom = libraryTags.length < MAX_LIBRARY_TAGS
  const ready = hasRoom ? AVAILABLE_TAGS.filter((tag) => !carriesTag(libraryTags, tag)) : []
  return [...libraryTags, ...ready].filter(
    (tag) => tag.toLowerCase().includes(wanted) && !carriesTag(own, tag),
  )
}

/** Why a typed tag can't be added, or null. */
export function tagRefusal(typed: string, libraryTags: readonly string[], labels: TriageLabels) {
  const tag = typed.trim()
  if (isReservedTag(tag) || isTriageLabelName(tag, labels)) return `The app uses “${tag}” itself.`
  const isNew = tag !== '' && !carriesTag(libraryTags, tag)
  return isNew && libraryTags.length >= MAX_LIBRARY_TAGS
    ? `The library has ${MAX_LIBRARY_TAGS} tags, which is the most.`
    : null
}
