import { isTriageTag } from '#shared/tags.ts'
import { readStoredEdition } from '../../data/edition.ts'
import { oncePerRecord } from '../../data/oncePerRecord.ts'
import { KIND_LABEL, memoKinds } from './memoKinds.ts'

const ASCII_ONLY = /^[ -~\s]*$/

/** So that "cafe" finds "Café", and a typed apostrophe finds the curly one that the Mac writes. */
export function foldForSearch(text: string) {
  const straight = text.replace(/[\u2018\u2019\u02bc]/g, "'").replace(/[\u201c\u201d]/g, '"')
  const bare = ASCII_ONLY.test(straight) ? straight : straight.normalize('NFD').replace(/\p{M}+/gu, '')
  return bare.toLowerCase()
}

/** The words to look for; each may stand anywhere. */
export const searchWords = (search: string) => foldForSearch(search).split(/\s+/).filter(Boolean)

/** Everything a recording can be found by. */
export const recordingSearchText = oncePerRecord((recording) => {
  const { title, originalTitle, suggestedTitle, transcript, note, category, contentStyle, tags } = recording
  return foldForSearch(
    [
      title,
      originalTitle,
      suggestedTitle,
      ...(transcript ?? []).flatMap(({ text, chords }) => [text, chords]),
      note,
      category === 'Uncategorized' ? null : category,
      contentStyle === 'Unknown' ? null : contentStyle,
      ...memoKinds(tags, readStoredEdition()).map((kind) => KIND_LABEL[kind]),
      ...tags.filter((tag) => !isTriageTag(tag)),
    ]
      .filter(Boolean)
      .join('\n'),
  )
})
