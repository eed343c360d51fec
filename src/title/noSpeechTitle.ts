import type { ContentStyle } from '../shared/contentStyles.ts'
import { shortMonth } from '../shared/dates.ts'

const NO_SPEECH_TITLES: Partial<Record<ContentStyle, string>> = {
  Guitar: 'Guitar instrumental, no words',
  Instrumental: 'Instrumental take, no words',
  Sung: 'Vocal take, words unclear',
  Mixed: 'Music take, words unclear',
  Spoken: 'Voice note, words unclear',
}
const NOTHING_CLEAR = 'Untitled take, nothing clear'

/** "Jul 18", where the reader is; null for a time that is missing or can't be read. */
export function titleDate(recordedAt: string | null) {
  const date = new Date(recordedAt ?? Number.NaN)
  const month = shortMonth(date.getMonth())
  return month === undefined ? null : `${month} ${date.getDate()}`
}

/** What a take without usable words is called. */
export function noSpeechFallbackTitle(contentStyle: ContentStyle | null, recordedAt: string | null) {
  const title = (contentStyle && NO_SPEECH_TITLES[contentStyle]) ?? NOTHING_CLEAR
  const date = titleDate(recordedAt)
  return date === null ? title : `${title} — ${date}`
}

/** The take is called so for want of words, whatever its date. */
export const isNoSpeechTitle = (title: string) =>
  [...Object.values(NO_SPEECH_TITLES), NOTHING_CLEAR].some((start) => title.startsWith(start))
