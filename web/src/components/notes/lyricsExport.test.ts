/*
 * Checks the sentence that lyricsExportLine makes of an export's status, from nothing at all when
 * idle to the counts and the remarks on audio and changed notes when done.
 */
import { expect, test } from 'vitest'
import { type LyricsExportStatus, NO_LYRICS_EXPORT } from '#shared/notesExport.ts'
import { lyricsExportLine } from './lyricsExport.ts'

/**
 * A finished export of 12 tracks, in which a case names only the fields that it is about.
 */
const status = (known: Partial<LyricsExportStatus>): LyricsExportStatus => ({
  ...NO_LYRICS_EXPORT,
  state: 'done',
  total: 12,
  done: 12,
  ...known,
})

// The notes counted are the total without the failed: 12 − 1 gives "11 notes", and 12 − 11 gives
// "1 note" in the singular. Counts of zero are left out. The expected line is also the name of the
// test.
test.each<[string | null, Partial<LyricsExportStatus>]>([
  [null, { state: 'idle' }],
  ['Exporting…', { state: 'running', total: 0 }],
  ['Exporting 3 of 12…', { state: 'running', done: 3 }],
  ['Notes said no', { state: 'failed', error: 'Notes said no' }],
  ['No tracks have lyrics yet.', { total: 0 }],
  [
    '12 notes in the PelluCrane folder in Apple Notes: 2 new, 1 updated, 9 unchanged.',
    { created: 2, updated: 1, unchanged: 9 },
  ],
  [
    '11 notes in the PelluCrane folder in Apple Notes: 1 updated, 10 unchanged. 1 track could not be written.',
    { updated: 1, unchanged: 10, failed: 1 },
  ],
  [
    '1 note in the PelluCrane folder in Apple Notes: 1 new. 11 tracks could not be written.',
    { created: 1, failed: 11 },
  ],
  [
    "2 notes in the PelluCrane folder in Apple Notes: 2 updated. Audio couldn't be attached to “Quay” (and 1 more); the text is in Notes.",
    { total: 2, updated: 2, soundless: ['Quay', 'Pier'] },
  ],
  [
    '1 note in the PelluCrane folder in Apple Notes: 1 new. You had changed this note in Notes, so a new one was made beside it.',
    { total: 1, created: 1, besideChanged: 1 },
  ],
])('%s', (line, known) => {
  expect(lyricsExportLine(status(known))).toBe(line)
})
