import { dateAndTime } from '../shared/dates.ts'

const LONGEST_NAME = 60

/** What is recorded on this Mac without a track to record from is named for when it began. */
export const newRecordingTitle = (began: Date) => `New Recording, ${dateAndTime(began)}`

/** A words-only track is called by its first line until the user names it. */
export function noteTitleFromWords(text: string, fallback: string) {
  const line = text
    .split('\n')
    .map((words) => words.trim())
    .find(Boolean)
  if (!line) return fallback
  if (line.length <= LONGEST_NAME) return line
  const start = line.slice(0, LONGEST_NAME)
  const lastSpace = start.lastIndexOf(' ')
  const whole = lastSpace > LONGEST_NAME / 2 ? start.slice(0, lastSpace) : start
  // The cut may also have gone through an emoji, whose first half is no text.
  return `${whole.replace(/[\s,;:—\ud800-\udbff-]+$/, '')}…`
}
