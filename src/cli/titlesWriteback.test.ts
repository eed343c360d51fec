import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { contentOf, makeMemoStore } from '../../test/memoStore.ts'
import { useStandIns } from '../../test/standIns.ts'
import { updateUserTitle, upsertTitleSuggestion } from '../database/titleSuggestions.ts'
import { withIndex } from '../database/withIndex.ts'
import { pretendPlatform } from '../runtime/hostPlatform.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../voice-memos/syncedStore.ts'
import { runTitlesWritebackTestCommand } from './titlesWriteback.ts'

// The pretended platform is shared by the tests of this file, and without this it would carry over
// into the next one.
afterEach(() => pretendPlatform())

/** What it prints, errors marked as such, and its exit status. */
async function run(...args: string[]) {
  const lines: string[] = []
  const out = vi.spyOn(console, 'log').mockImplementation((text) => void lines.push(text))
  const err = vi.spyOn(console, 'error').mockImplementation((text) => void lines.push(`(err) ${text}`))
  try {
    await runTitlesWritebackTestCommand(args)
    // The status has to be read here, since the finally block clears it before the caller sees the
    // result. An unset one counts as 0.
    return { text: lines.join('\n'), status: process.exitCode ?? 0 }
  } finally {
    // The command sets the status and leaves it set, so a refusal would otherwise show up as the
    // status of the next run.
    process.exitCode = undefined
    out.mockRestore()
    err.mockRestore()
  }
}

/**
 * Read from the store itself and not from what the command prints, so a test can tell a reported
 * name from one that was written.
 */
const storedTitles = () => contentOf().ZCLOUDRECORDING?.map((row) => row.ZENCRYPTEDTITLE)

/**
 * The status 'ready' matters: a title in any other state wouldn't make its recording due for
 * --latest-renamed.
 */
const nameByMachine = (sourceId: string, suggestedTitle: string) =>
  withIndex((index) =>
    upsertTitleSuggestion(index, {
      sourceId,
      suggestedTitle,
      originalTitle: null,
      transcript: null,
      sampleStartSeconds: 0,
      sampleSeconds: 0,
      transcribeBackend: 'whisper',
      transcribeModel: 'base',
      llmProvider: null,
      llmModel: null,
      latencyMs: 0,
      estimatedCostUsd: 0,
      status: 'ready',
      error: null,
    }),
  )
const nameByUser = (sourceId: string, title: string) =>
  withIndex((index) => updateUserTitle(index, sourceId, title))

/**
 * Fits a recording whose title in the library and in the store are the same, since one value fills
 * both lines. Where they differ, a test has to compare the lines itself.
 */
const about = (
  live: string,
  mode = 'ui (CloudKit sync)',
) => `Source: Mac synced Voice Memos store (${SYNCED_STORE_RECORDINGS_DIR})
id:     memo-1
Apple:  ${live}
Live:   ${live}
Ours:   Quay
userEdited: true
Mode:   ${mode}`

test('without a recording to name it says what is missing', async () => {
  expect(await run('--check', '--id=')).toEqual({
    text: `(err) Usage: titles:writeback-test --id <source-id> | --latest-renamed [--check] [--dry-run] [--force] [--db]
  Default: rename via Voice Memos UI (syncs to iPhone). Requires Accessibility.
  --db: experimental SQLite write (Mac only; does not sync to phone).
  --force: UI two-step rename when titles already match (CloudKit resync).`,
    status: 1,
  })
  // An empty id is refused even beside --latest-renamed, which alone would have been enough.
  expect((await run('--latest-renamed', '--id=')).text).toMatch(/^\(err\) Usage: /)
  expect(await run('--latest-renamed')).toEqual({
    text: '(err) No Voice Memos source found. Enable iCloud Voice Memos sync, or grant Full Disk Access.',
    status: 1,
  })
  await makeMemoStore(['New Recording'])
  expect(await run('--latest-renamed')).toEqual({
    text: '(err) No synced-store memo whose Pellucrane title differs from the Apple title.',
    status: 1,
  })
  expect(await run('--id', 'memo-0')).toEqual({
    text: '(err) No synced-store memo with an Pellucrane title for id memo-0',
    status: 1,
  })
  // An unknown option is thrown by the argument parser and doesn't end in the usage text with
  // status 1.
  await expect(run('--else')).rejects.toThrow("Unknown option '--else'")
})

test('it names one recording, by the window or in the store, and tells whether the name is there', async () => {
  const mac = useStandIns()
  pretendPlatform('darwin')
  await makeMemoStore(['New Recording 2', 'New Recording 1', 'Pier'])
  nameByMachine('memo-0', 'Newer')
  nameByUser('memo-1', 'Quay')
  nameByUser('memo-2', 'Pier')

  const before = contentOf()
  // Three things are settled at once. The user's title for memo-1 goes before the machine's for
  // memo-0, memo-2 isn't due because its titles agree, and --check wins over --dry-run and --db.
  expect(await run('--latest-renamed', '--check', '--db', '--dry-run')).toEqual({
    text: `${about('New Recording 1', 'db (Mac-only)')}
Live DB title now: New Recording 1
MISMATCH — live DB title still matches the prior Apple title (rename may not have stuck).`,
    status: 2,
  })
  // The last plan is a resync without --force: both titles are "Pier", and equal titles are enough
  // to choose it.
  const plans = [
    [['--id', 'memo-1', '--db'], 'write Pellucrane title into CloudRecordings.db'],
    [['--id', 'memo-1'], 'UI rename: "New Recording 1" → "Quay"'],
    [['--id', 'memo-1', '--force'], 'UI force-resync: "New Recording 1" → … → "Quay"'],
    [['--id', 'memo-2'], 'UI force-resync: "Pier" → … → "Pier"'],
  ] as const
  for (const [args, plan] of plans) {
    expect((await run(...args, '--dry-run')).text.split('\n').at(-1)).toBe(`[dry-run] Would ${plan}`)
  }
  // Neither the check nor any of the four dry runs may have touched the store.
  expect(contentOf()).toEqual(before)

  const direct = await run('--id', 'memo-1', '--db')
  expect(direct.status).toBe(0)
  // The path of the backup differs from run to run, so its line is cut down to one word before the
  // texts are compared.
  expect(
    direct.text.replace(/^Backup: {3}.+\.db$/m, 'Backup'),
  ).toBe(`${about('New Recording 1', 'db (Mac-only)')}
Wrote title to ZCLOUDRECORDING.ZENCRYPTEDTITLE
Also updated ZCUSTOMLABELFORSORTING
Previous: New Recording 1
New:      Quay
Backup

Note: DB writes do not sync to iPhone. Re-run without --db for UI rename.`)
  expect(storedTitles()).toEqual(['New Recording 2', 'Quay', 'Pier'])

  // The Mac shows the name now, and other devices have yet to hear of it.
  expect(await run('--id', 'memo-1')).toEqual({
    text: `${about('Quay')}

Voice Memos will come to the front briefly (Accessibility required).
Force resync via UI: "Quay" → (bump) → "Quay"
Verified live title: Quay

Verification steps:
  1. Confirm the title on Mac Voice Memos.
  2. Check Voice Memos on your iPhone over the next minute.
  3. Optional: npm run cli -- titles:writeback-test --id memo-1 --check`,
    status: 0,
  })
  expect(await run('--id', 'memo-1', '--check')).toEqual({
    text: `${about('Quay')}
Live DB title now: Quay
OK — synced-store title matches Pellucrane. Confirm the same title on your iPhone.`,
    status: 0,
  })

  // memo-1 has its name by now, so memo-0 with the machine's title is the one left that is due.
  // The refusal must end in status 1 with the error's code in the text, and must leave the store
  // as it was.
  mac.refuse('osascript', 'execution error: not allowed assistive access (-1719)')
  const refused = await run('--latest-renamed')
  expect(refused.status).toBe(1)
  expect(refused.text).toContain(
    'UI rename: "New Recording 2" → "Newer"\n(err) UI rename failed (not_authorized): Acc',
  )
  expect(storedTitles()).toEqual(['New Recording 2', 'Quay', 'Pier'])
})

test('a blank title in the store is none, and spaces around one make no other', async () => {
  await makeMemoStore([' ', ' Harbour '], { customLabel: 'Pier' })
  nameByUser('memo-0', 'Quay')
  nameByUser('memo-1', 'Quay')
  // The blank title is trimmed to nothing and counts as none, so the name to search for falls back
  // to the library's, which is the custom label "Pier".
  expect((await run('--id', 'memo-0', '--dry-run')).text).toContain('Would UI rename: "Pier" → "Quay"')
  // The live title is read as "Harbour" without its spaces and must still be known as one the
  // recording had, or the answer would be CHANGED.
  expect((await run('--id', 'memo-1', '--check')).text).toContain('MISMATCH')
})

test('a recording that the library lists under another of its titles still has the one from before', async () => {
  await makeMemoStore(['New Recording 4'], { customLabel: '2026-01-01T09:30:00Z' })
  nameByUser('memo-0', 'Quay')
  const { text } = await run('--id', 'memo-0', '--check')
  // The library goes by the custom label while the store's title is another. The live one matches
  // only through the list of all the recording's titles, and that is what makes this a MISMATCH.
  expect(text).toContain('Apple:  2026-01-01T09:30:00Z\nLive:   New Recording 4\n')
  expect(text).toContain('MISMATCH')
})

test('a name that Voice Memos has not written down yet is not told as verified', async () => {
  const mac = useStandIns()
  pretendPlatform('darwin')
  await makeMemoStore(['New Recording', 'Pier'])
  nameByUser('memo-0', 'Quay')
  nameByUser('memo-1', 'Pier')
  const takesNames = 'cat > /dev/null; echo "ok;valAfterConfirm=$3"'
  mac.replace('osascript', `[ "$1" = - ] || exec '${mac.pathOf('osascript')}' "$@"; ${takesNames}`)
  // The clock moves on by 20 seconds whenever it is read, so a wait measured by it runs out
  // without the test sitting through it.
  let now = Date.now()
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => (now += 20_000))
  onTestFinished(() => clock.mockRestore())
  // The second is sent again, and the store has had that very name all along.
  for (const id of ['memo-0', 'memo-1']) {
    const { text, status } = await run('--id', id)
    expect(text).toContain('\nVerified live title: (none)\n\nVerification steps:')
    // A rename that couldn't be confirmed isn't a failure: the text says (none), and the status
    // stays 0.
    expect(status).toBe(0)
  }
})

test('a recording that lies in the trash of Voice Memos is not the next one to be named', async () => {
  await makeMemoStore(['New Recording'], { trashedAt: new Date() })
  nameByUser('memo-0', 'Quay')
  // Being in the trash keeps it from being picked as due, but a recording asked for by its id is
  // taken all the same.
  expect((await run('--latest-renamed', '--dry-run')).status).toBe(1)
  expect((await run('--id', 'memo-0', '--dry-run')).status).toBe(0)
})

test('two commands at once take turns at Voice Memos', async () => {
  const mac = useStandIns()
  pretendPlatform('darwin')
  await makeMemoStore(['New Recording 2', 'New Recording'])
  nameByUser('memo-0', 'Quay')
  nameByUser('memo-1', 'Pier')
  const log = join(mac.state, 'turns')
  // Each rename leaves a mark before and after its work. The pause in between gives the other
  // command time to get in, which would show as two "begins" in a row if they didn't wait for each
  // other.
  const osascript = `
    [ "$1" = - ] || exec '${mac.pathOf('osascript')}' "$@"
    echo begins >> '${log}'; sleep 0.3; '${mac.pathOf('osascript')}' "$@"; echo ends >> '${log}'`
  mac.replace('osascript', osascript)
  await Promise.all([run('--id', 'memo-0'), run('--id', 'memo-1')])
  // The order of the marks proves the turns, whichever of the two goes first. What the runs print
  // isn't looked at, as both replace the same console.
  expect(readFileSync(log, 'utf8')).toBe('begins\nends\nbegins\nends\n')
  expect(storedTitles()).toEqual(['Quay', 'Pier'])
})
