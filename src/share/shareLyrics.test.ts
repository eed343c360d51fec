/*
 * Follows shared lyrics through both of their steps: choosing and shifting lines for the shared
 * part, then bounding and encrypting them. `encryptAndRead` checks the size limit and decrypts the
 * result, so the later tests compare what a listener would read.
 */
import { createDecipheriv } from 'node:crypto'
import { expect, test } from 'vitest'
import type { TranscriptSegment } from '../shared/transcript.ts'
import { generateShareKey, SHARE_AAD } from './shareCrypto.ts'
import { encryptShareLyrics, type ShareLyrics, shareLyricsFromTranscript } from './shareLyrics.ts'

const key = generateShareKey()

function encryptAndRead(lines: TranscriptSegment[]): ShareLyrics | null {
  const encoded = encryptShareLyrics(key, { lines })
  if (encoded === null) return null
  expect(encoded.length).toBeLessThanOrEqual(65_536)
  const blob = Buffer.from(encoded, 'base64url')
  const decipher = createDecipheriv('aes-256-gcm', key, blob.subarray(0, 12))
  decipher.setAAD(Buffer.from(SHARE_AAD.lyrics)).setAuthTag(blob.subarray(-16))
  return JSON.parse(`${decipher.update(blob.subarray(12, -16), undefined, 'utf8')}${decipher.final('utf8')}`)
}

const at = (...times: number[]) => times.map((t) => ({ t, text: `sung at ${t}` }))
const RANGE = { startSeconds: 10, endSeconds: 20 }

test.each([
  ['a whole recording', at(3, 9.2), null, [3, 9.2]],
  ['a part, with the line that just began', at(8.9, 9.2, 15, 19.5, 20), RANGE, [0, 5, 9.5]],
  ['a part that nothing is sung in', at(3, 30), RANGE, undefined],
  ['a part, of words that nobody timed', at(0, 1, 2, 3), RANGE, [0, 0, 0, 0]],
  ['no words at all', [{ t: 3, text: ' ', chords: ' ' }], null, undefined],
])('the words of %s', (_what, segments, range, times) => {
  expect(shareLyricsFromTranscript(segments, range)?.lines.map(({ t }) => t)).toEqual(times)
})

test('chords and styles go along, each where it was', () => {
  const bold = (start: number, end: number) => [{ start, end, style: 'bold' as const }]
  const lines = [
    { t: 1.25, text: '   over the sea ', marks: bold(3, 7), chords: '  Am  ', chordMarks: bold(2, 6) },
    { t: 2, text: ' ', marks: bold(0, 1), chords: ' ' },
    { t: 3, text: '🎸'.repeat(201), marks: bold(398, 402) },
  ]
  // Three blanks are trimmed before the text, so its mark moves from 3–7 to 0–4. Chords keep their
  // leading blanks, so their mark is only cut at length 4. 200 guitars are 400 units long, where
  // the last mark now ends.
  expect(encryptAndRead(lines)?.lines).toEqual([
    { t: 1.3, text: 'over the sea', marks: bold(0, 4), chords: '  Am', chordMarks: bold(2, 4) },
    { t: 3, text: '🎸'.repeat(200), marks: bold(398, 400) },
  ])
})

test('of too many words the first ones go', () => {
  const lines = (count: number, text: string) => Array.from({ length: count }, (_, t) => ({ t, text }))
  expect(encryptAndRead(lines(401, 'la'))?.lines).toHaveLength(400)
  // 400 of them are more than the control plane keeps.
  expect(encryptAndRead(lines(401, 'la'.repeat(100)))?.lines).toHaveLength(210)
  expect(encryptAndRead(lines(3, ' '))).toBeNull()
})
