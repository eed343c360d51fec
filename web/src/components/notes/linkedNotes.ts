import type { ApiAppleNote } from '#shared/appleNote.ts'
import { oneLine, shortLine } from '#shared/oneLine.ts'

/** The longest preview, its ellipsis included. */
const PREVIEW_CHARS = 140

/** The app itself thinks that the note goes with the recording; the user hasn't said so yet. */
export const isSuggestedLink = ({ links }: Pick<ApiAppleNote, 'links'>, recordingId: string) =>
  links.some(
    ({ targetKind, targetId, origin }) =>
      targetKind === 'recording' && targetId === recordingId && origin === 'auto',
  )

/** How the note goes on after its title, on one line. Behind a long title, the snippet has little of that. */
export function notePreview({ title, bodyText }: Pick<ApiAppleNote, 'title' | 'bodyText'>) {
  const text = oneLine(bodyText)
  const name = oneLine(title ?? '')
  return shortLine(`${text} `.startsWith(`${name} `) ? text.slice(name.length) : text, PREVIEW_CHARS)
}
