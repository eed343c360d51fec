import { createHash } from 'node:crypto'
import type { AppleNoteRow } from '../database/appleNotes.ts'
import { linesOf } from '../shared/linesOf.ts'
import { findEnd, isBlank, sameTitle } from './noteTitles.ts'

/** The words of a note without the title above them, and without the blank lines around them. */
export function noteWords({ title, bodyText }: Pick<AppleNoteRow, 'title' | 'bodyText'>) {
  const lines = linesOf(bodyText)
  if (title?.trim() && sameTitle(title, lines[0])) {
    lines.shift()
    while (lines.length && isBlank(lines[0] ?? '')) lines.shift()
  }
  return lines.slice(0, findEnd(lines)).join('\n')
}

/** Tells whether words were changed. */
export const wordsHash = (words: string) => createHash('sha256').update(words.trim()).digest('hex')
