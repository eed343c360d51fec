import type { ApiAppleNote } from '#shared/appleNote.ts'
import { shortLine } from '#shared/oneLine.ts'

/** The longest preview, its ellipsis included. */
const PREVIEW_CHARS = 140

/** The app itself thinks that the note goes with the recording; the user hasn't said so yet. */
export const isSuggestedLink = ({ links }: Pick<ApiAppleNote, 'links'>, recordingId: string) =>
  links.some(
    ({ targetKind, targetId, origin }) =>
      targetKind === 'recording' && targetId === recordingId && origin === 'auto',
  )

export const notePreview = ({ snippet, bodyText }: Pick<ApiAppleNote, 'snippet' | 'bodyText'>) =>
  shortLine(snippet || bodyText, PREVIEW_CHARS)
