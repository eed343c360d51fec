/*
 * Checks what the app learns when it asks Notes for its folders, from the names that come back to
 * how a refusal is worded and logged. The osascript command is replaced, so a test decides what
 * Notes holds or whether it refuses. The platform is pretended for each test, because the scripts
 * are refused anywhere but on a Mac.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useStandIns } from '../../test/standIns.ts'
import { logger } from '../diagnostics/logger.ts'
import { pretendPlatform } from '../runtime/hostPlatform.ts'
import { notesAccessSource, requestNotesAccessFrom } from './notesAccess.ts'
import { mapOsascriptError } from './osascript.ts'
import { listNoteFolders } from './reader.ts'

beforeEach(() => pretendPlatform('darwin'))
afterEach(() => pretendPlatform())

test('the folders of every account are listed, and theirs one level deep, but for what is deleted or our own', async () => {
  const { state } = useStandIns()
  const folder = (name: string | null, ...folders: object[]) => ({ name, folders })
  const accounts = [
    { name: 'On My Mac', folders: [] },
    { name: null, folders: [folder('Lost')] },
    { name: 'Work', folders: null },
    {
      name: 'iCloud',
      folders: [
        folder('Lyrics', folder('Half / done', folder('Deeper')), folder(null), folder('PelluCrane')),
        folder('Recently Deleted', folder('Old songs')),
        { name: 'Locked', folders: null },
        folder('PelluCrane', folder('Sent')),
        folder('“Ça ira”'),
        // Notes may list a folder within another once more among the account's own.
        folder('Half / done'),
      ],
    },
  ]
  writeFileSync(join(state, 'notes.json'), JSON.stringify(accounts))
  // A nested folder is named by its account and itself, without its parent, so the two places of
  // "Half / done" become one entry. "Deeper" lies two levels down and is left out, as is what lies
  // in an account without a name.
  expect(await listNoteFolders()).toEqual([
    'iCloud / Lyrics',
    'iCloud / Half / done',
    'iCloud / Locked',
    'iCloud / “Ça ira”',
  ])
})

// The pattern's dot doesn't cross a line break, so "AppleEvent" and "not allowed" on separate
// lines are no refusal.
test.each([
  ['execution error: Error: Error: Not permitted. (-1743)', 'not_authorized'],
  ['NOT AUTHORIZED to send Apple events to Notes.', 'not_authorized'],
  ['AppleEvent to Notes was not allowed', 'not_authorized'],
  ['AppleEvent timed out.\nThat is not allowed', 'failed'],
  ['', 'failed'],
])('a script that ended with %j failed as %s', (stderr, code) => {
  expect(mapOsascriptError(stderr, 1).code).toBe(code)
})

test('a failure is told with what was tried, and no more than the beginning of the reason', () => {
  // The cut applies to the reason alone: 300 of its 1000 characters remain after the full prefix.
  expect(mapOsascriptError('x'.repeat(1000), 1, 'list folders').message).toBe(
    `Could not list folders: ${'x'.repeat(300)}`,
  )
  expect([mapOsascriptError('', 1).message, mapOsascriptError('', null).message]).toEqual([
    'Could not access Apple Notes: osascript exited with code 1',
    'Could not access Apple Notes: osascript exited with code unknown',
  ])
})

test('looking again is noted only when the answer is another one than the last', async () => {
  const logged: unknown[] = []
  vi.spyOn(logger, 'info').mockImplementation((event, fields) => void logged.push([event, fields]))
  const { refuse, allow } = useStandIns()
  refuse('osascript', 'Not authorized to send Apple events to Notes. (-1743)\n')
  // The first request isn't a recheck, so it logs its result whatever status an earlier call left
  // in the module.
  await requestNotesAccessFrom('wizard')
  await requestNotesAccessFrom('wizard-recheck')
  await requestNotesAccessFrom('wizard-recheck')
  allow('osascript')
  await requestNotesAccessFrom('wizard-recheck')
  await requestNotesAccessFrom('wizard-recheck')
  // Five requests leave three entries: two from the wizard, then one from the first recheck that
  // is granted. The rechecks before and after it repeat the last status.
  expect(logged).toEqual([
    ['apple_notes.access_requested', { from: 'wizard' }],
    ['apple_notes.access_result', { from: 'wizard', status: 'not_authorized' }],
    ['apple_notes.access_result', { from: 'wizard-recheck', status: 'granted' }],
  ])
  // Sources are compared by identity, so an array that holds a valid name is still "other".
  expect(['settings', 'elsewhere', ['wizard'], undefined].map(notesAccessSource)).toEqual([
    'settings',
    'other',
    'other',
    'other',
  ])
})
