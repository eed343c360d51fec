import { isMinedTag, isReservedTag } from '#shared/tags.ts'
import type { UiRecording } from './types.ts'

/** Tags the app offers beside the user's own. */
export const AVAILABLE_TAGS = [
  'Chorus',
  'Verse',
  'Bridge',
  'Hook',
  'Acoustic',
  'Electric',
  'Finish This',
] as const

/** Both count the user's own tags alone. */
export const MAX_LIBRARY_TAGS = 15
export const MAX_TAGS_PER_SONG = 4

/** A tag is one tag whatever its case. Where several forms are about, the one met first stands for all. */
const keyOf = (tag: string) => tag.toLowerCase()

export const carriesTag = (tags: readonly string[], tag: string) =>
  tags.some((other) => keyOf(other) === keyOf(tag))
export const withoutTag = (tags: readonly string[], tag: string) =>
  tags.filter((other) => keyOf(other) !== keyOf(tag))

const byBaseLetters = new Intl.Collator(undefined, { sensitivity: 'base' }).compare

/** The user's own tags on these recordings, from A to Z, and how many carry each. */
function countTags(recordings: readonly UiRecording[]) {
  const counts = new Map<string, { tag: string; count: number }>()
  for (const { tags } of recordings) {
    const own = tags.filter((tag) => !isReservedTag(tag))
    for (const key of new Set(own.map(keyOf))) {
      const tag = own.find((form) => keyOf(form) === key) ?? key
      const known = counts.get(key)
      counts.set(key, { tag: known?.tag ?? tag, count: (known?.count ?? 0) + 1 })
    }
  }
  return [...counts.values()].toSorted((a, b) => byBaseLetters(a.tag, b.tag))
}

export const getLibraryTags = (recordings: readonly UiRecording[]) =>
  countTags(recordings.filter(({ trashed }) => !trashed)).map(({ tag }) => tag)

export function tagsOnRecordings(recordings: readonly UiRecording[], ids: readonly string[]) {
  const wanted = new Set(ids)
  return countTags(recordings.filter(({ id }) => wanted.has(id)))
}

/** A tag typed in small letters joins the same tag written with a capital elsewhere. */
export function resolveTagName(recordings: readonly UiRecording[], value: string) {
  const typed = value.trim()
  return getLibraryTags(recordings).find((tag) => keyOf(tag) === keyOf(typed)) ?? typed
}

// These three answer the very same list where they have nothing to change.

export function addTagToTags(tags: readonly string[], value: string) {
  const tag = value.trim()
  const own = tags.filter((other) => !isReservedTag(other))
  const refused = !tag || isReservedTag(tag) || carriesTag(tags, tag) || own.length >= MAX_TAGS_PER_SONG
  return refused ? tags : [...tags, tag]
}

/** Of the app's own tags only Mined can be taken off like this. */
export const canRemoveTag = (tag: string) => !isReservedTag(tag) || isMinedTag(tag)

export function removeTagFromTags(tags: readonly string[], value: string) {
  const tag = value.trim()
  return canRemoveTag(tag) && carriesTag(tags, tag) ? withoutTag(tags, tag) : tags
}

/** Where the recording has the new tag already, the two become one. */
export function renameTagInTags(tags: readonly string[], fromKey: string, to: string) {
  if (!carriesTag(tags, fromKey)) return tags
  const forms = new Map<string, string>()
  for (const tag of tags) {
    const renamed = keyOf(tag) === fromKey ? to : tag
    if (!forms.has(keyOf(renamed))) forms.set(keyOf(renamed), renamed)
  }
  return [...forms.values()]
}
