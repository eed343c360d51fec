import type { ApiAppleNote } from '#shared/appleNote.ts'
import { cutText } from '#shared/cutText.ts'

/** The longest preview, its ellipsis included. */
const PREVIEW_CHARS = 140

const onOneLine = (text: string) => text.replace(/\s+/g, ' ').trim()

/** The app itself thinks that the note goes with the recording; the user hasn't said so yet. */
export const isSuggestedLink = ({ links }: Pick<ApiAppleNote, 'links'>, recordingId: string) =>
  links.some(
    ({ targetKind, targetId, origin }) =>
      targetKind === 'recording' && targetId === recordingId && origin === 'auto',
  )

/** How the note goes on after its title, on one line. Behind a long title, the snippet has little of that. */
export function notePreview({ title, bodyText }: Pick<ApiAppleNote, 'title' | 'bodyText'>) {
  const text = onOneLine(bodyText)
  const name = onOneLine(title ?? '')
  const words = `${text} `.startsWith(`${name} `) ? text.slice(name.length).trimStart() : text
  return words.length > PREVIEW_CHARS ? `${cutText(words, PREVIEW_CHARS - 1).trimEnd()}…` : words
}
