/*
 * Checks which titles count as placeholders, and then the choices that rest on this: a row's title
 * in the library, the name Voice Memos shows, and the order in which names are searched for.
 * Titles are trimmed before they are judged, so padded values appear among the cases.
 */
import { expect, test } from 'vitest'
import { shownTitleFor } from '../library/shownTitle.ts'
import {
  isGenericTitle,
  orderFindTitleCandidates,
  resolvePreferredTitle,
  takeFileName,
  voiceMemosName,
} from './memoNames.ts'

const STAMP = '2026-07-25T15:44:06Z'

test.each([
  null,
  '  ',
  STAMP,
  ' 2026-07-25T15:44 ',
  'New Recording',
  'new recording 394',
  'New Recording 394 copy',
  'New Recording copy',
  'Song sketch · Fri 9/11, 1:12 PM',
  'Spoken idea · Fr 11.9., 13:12',
  'Recording Sep 7, 2026 at 3:27 PM',
  'Recording 77',
  'New Recording, Oct 22, 2026, 2:15 PM',
])('nobody chose the title %j', (title) => expect(isGenericTitle(title)).toBe(true))

// Near misses of the placeholder patterns. `Recording 7` counts as chosen because the pattern
// wants a digit after at least one other character, which `Recording 77` has. Case matters there
// too, unlike in `new recording 394`.
test.each([
  '2026-07-25 15:44:06',
  'New Recording394',
  'New Recording 394 loud',
  'My New Recording 3',
  'song sketch · Fri 9/11, 1:12 PM',
  'Song sketch - Fri 9/11, 1:12 PM',
  'Song sketch · Fri, 1:12 PM',
  'Recording the chorus',
  'Recording 7',
  'recording 77',
  'New Recording, take it slow',
])('somebody chose the title %j', (title) => expect(isGenericTitle(title)).toBe(false))

// A chosen title wins from any of the columns asked, then a timestamp, then whatever is left.
// Column names match in either case, and the order of the columns decides, not that of the row's
// keys: `First` beats `Second`.
test.each([
  [{ ZENCRYPTEDTITLE: 'New Recording 2', ZCUSTOMLABEL: STAMP }, STAMP],
  [{ ZENCRYPTEDTITLE: 'New Recording 2', ZCUSTOMLABEL: STAMP, ztitle: ' Harbour ' }, 'Harbour'],
  [{ ZTITLE: 'Second', ZCUSTOMLABEL: 'First' }, 'First'],
  [
    { ZENCRYPTEDTITLE: '', ZTITLE: 'New Recording 3', ZCUSTOMLABELFORSORTING: 'Not asked' },
    'New Recording 3',
  ],
  [{ ZENCRYPTEDTITLE: ' ', ZCUSTOMLABEL: 7, ZTITLE: null }, null],
])('the library shows %j as %j', (row, title) => expect(resolvePreferredTitle(row)).toBe(title))

test('the name that Voice Memos shows, and what people see', () => {
  const record = (rawMetadata: Record<string, unknown>, title: string | null = STAMP) => ({
    title,
    rawMetadata,
    originalRelativePath: '20260922 145030-0AF3BC19.m4a',
  })
  // The timestamp is passed over and the sorting label is asked before `ZCUSTOMLABEL`, so a
  // numbered placeholder wins over `Label`.
  const numbered = record({
    ZCUSTOMLABEL: 'Label',
    ZCUSTOMLABELFORSORTING: 'New Recording 2',
    ZENCRYPTEDTITLE: STAMP,
  })
  // With only null and a timestamp in its columns, the name comes from the file. The next record
  // has none of the columns at all, which gives null instead.
  const nameless = record({ ZENCRYPTEDTITLE: null, ZCUSTOMLABEL: STAMP })
  const imported = record({ path: 'x' }, 'Demo')
  expect([numbered, nameless, imported].map(voiceMemosName)).toEqual([
    'New Recording 2',
    '20260922 145030',
    null,
  ])

  const suggested = { status: 'ready', suggestedTitle: 'River Lantern' } as const
  expect(shownTitleFor(numbered, suggested)).toBe('River Lantern')
  expect(shownTitleFor(numbered, { ...suggested, suggestedTitle: ' ' })).toBe('New Recording 2')
  expect(shownTitleFor(numbered, { ...suggested, status: 'failed' })).toBe('New Recording 2')
  expect(shownTitleFor(imported, null)).toBe('Demo')
})

// The tail is dropped only when it has exactly eight hex digits; a ninth keeps it whole. Only the
// last extension goes, and a name that is nothing but `.m4a` stays.
test.each([
  ['a/b/20260922 145030-0af3bc19.m4a', '20260922 145030'],
  ['20260922 145030-0AF3BC19A.m4a', '20260922 145030-0AF3BC19A'],
  ['Harbour.v2.wav', 'Harbour.v2'],
  ['Ideas/Takes.old/', 'Takes'],
  ['.m4a', '.m4a'],
  ['', null],
  [null, null],
])('the file %j goes by the name %j', (path, name) => expect(takeFileName(path)).toBe(name))

// Trimming comes before duplicates are dropped, so both spellings of `Harbour` become one. The
// timestamp goes last although it was given first.
test('a recording is looked for under its best names first', () => {
  const titles = [` ${STAMP}`, 'New Recording 2', null, 'Harbour', 'Harbour ', '']
  expect(orderFindTitleCandidates(titles)).toEqual(['Harbour', 'New Recording 2', STAMP])
})
