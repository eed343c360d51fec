/*
 * Runs sample log and error texts through scrubText with one fixed home folder and compares the
 * whole result, so a row also fails when harmless words around a title, path or id are lost.
 * Several rows depend on the order of the replacements: quoted texts go first, which is why a
 * quoted path ends as "…" and not as <path>.
 */
import { expect, test } from 'vitest'
import { scrubText } from './scrubText.ts'

const scrub = (text: string) => scrubText(text, '/Users/ada')
const ENOENT = 'ENOENT: no such file or directory, open'
const UUID = '0f8b2c1d-4e5a-4b6c-8d7e-9f0a1b2c3d4e'

// In the row with /Users/adam, replacing the home leaves ~m/Music/June.m4a, which the path pattern
// must still catch.
test.each([
  [`${ENOENT} '/Users/ada/Music/Song for June.m4a'`, `${ENOENT} "…"`],
  [`${ENOENT} '/Users/ada/Music/Don't Stop.m4a'`, `${ENOENT} "…"`],
  [`${ENOENT} '/Users/ada/Music/Rockin' Chair.m4a'\n    at open`, `${ENOENT} "…"\n    at open`],
  [`rename '/Users/ada/Rockin' Chair' -> '/Volumes/Tapes/"Best, of" 12''`, 'rename "…" -> "…"'],
  ["couldn't read 'Don't Stop' or ‘Don’t Stop’, won't try", `couldn't read "…" or "…", won't try`],
  ['no take “Song for June” in "Demos"', 'no take "…" in "…"'],
  [
    'no space in /Users/ada/Music/Salt, Rockin\' Chair.m4a: "June" too large',
    'no space in <path>: "…" too large',
  ],
  ["left /Volumes/Ada's Tapes/June\nthen went on", 'left <path>\nthen went on'],
  ['someone else: /Users/adam/Music/June.m4a', 'someone else: <path>'],
  ['POST https://ada:pw@hub.example:444/s/June?k=1 failed', 'POST https://hub.example:444/… failed'],
  ['GET http://[June failed', 'GET <url> failed'],
  ['sent to ada.l@mail.example.org today', 'sent to <email> today'],
  [`${UUID}, ${UUID.slice(0, 13)}, snip:ab12, ios:June_1-x`, '<id>, <id>, <id>, <id>'],
  ['SQLITE_BUSY: database is locked', 'SQLITE_BUSY: database is locked'],
])('%s', (text, scrubbed) => {
  expect(scrub(text)).toBe(scrubbed)
})

test('a long text is cut', () => {
  expect(scrub('a'.repeat(500))).toBe('a'.repeat(500))
  expect(scrub('a'.repeat(600))).toBe(`${'a'.repeat(500)}…`)
})
