import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { makeMemoStore } from '../../../test/memoStore.ts'
import { makeCommand, useStandIns } from '../../../test/standIns.ts'
import { pretendPlatform } from '../../runtime/hostPlatform.ts'
import { readSyncedStoreTitle } from './readStoreTitles.ts'
import {
  mapUiRenameOsascriptError,
  parseAxConfirmedFromScriptOutput,
  renameMemoViaUi,
  renameMemoViaUiForceResync,
} from './uiRename.ts'

// Vitest runs the returned function after each test. Without the pretended platform the script
// would be refused on anything but a Mac.
beforeEach(() => {
  pretendPlatform('darwin')
  return () => {
    pretendPlatform()
    vi.unstubAllEnvs()
  }
})

function useVoiceMemos() {
  const mac = useStandIns()
  const file = (name: string) => join(mac.state, name)
  return {
    ...mac,
    file,
    isRunning: () => existsSync(file('memos.running')),
    renames: () => readFileSync(file('memos.log'), 'utf8').trimEnd().split('\n'),
  }
}

/**
 * The outer spaces have to be trimmed before the name is looked for or stored. The dash and the
 * quotes must pass through the arguments as they are.
 */
const request = { findTitle: ' New Recording ', newTitle: '- "Harbour" ', sourceId: 'memo-1' }

test('Voice Memos renames a recording, and is closed again only if it was', async () => {
  const memos = useVoiceMemos()
  // Ids count from memo-0, so memo-1 is the second title. The script wants the whole title or the
  // title and a comma, so "New Recording 2" doesn't match "New Recording".
  await makeMemoStore(['New Recording 2', 'New Recording'])
  const done = { findTitle: 'New Recording', newTitle: '- "Harbour"', axConfirmed: true }
  expect(await renameMemoViaUi(request)).toEqual({ ...done, verified: true, liveTitle: '- "Harbour"' })
  expect(readSyncedStoreTitle('memo-1')).toBe('- "Harbour"')
  expect(memos.isRunning()).toBe(false)

  // With this file there Voice Memos counts as running beforehand, so the rename must not quit it.
  writeFileSync(memos.file('memos.running'), '')
  await renameMemoViaUi({ ...request, findTitle: '- "Harbour"', newTitle: 'Quay' })
  expect(memos.isRunning()).toBe(true)
  // Other devices hear of a change only.
  const { intermediate, final } = await renameMemoViaUiForceResync({
    currentTitle: 'Quay',
    finalTitle: 'Quay ',
    sourceId: 'memo-1',
  })
  // The final title is trimmed to "Quay", which the recording has already, so only the step by way
  // of "Quay ·" makes a change.
  expect([intermediate.liveTitle, final.liveTitle]).toEqual(['Quay ·', 'Quay'])
})

test('a name sent again does not stay half done when Voice Memos takes its time to quit', async () => {
  const memos = useVoiceMemos()
  await makeMemoStore(['Quay'])
  // Told to quit, it goes only while the next name is on its way.
  const osascript = `
    case "$1 $2" in
      *' to quit') touch '${memos.file('quitting')}'; exit 0 ;;
      '- '*) [ -f '${memos.file('quitting')}' ] && rm '${memos.file('memos.running')}' ;;
    esac
    exec '${memos.pathOf('osascript')}' "$@"`
  memos.replace('osascript', osascript)
  await renameMemoViaUiForceResync({ currentTitle: 'Quay', finalTitle: 'Quay', sourceId: 'memo-0' })
  expect(memos.renames()).toEqual(['Quay > Quay ·', 'Quay · > Quay'])
  // The mark shows that a quit was sent after all, once both names were in.
  expect(existsSync(memos.file('quitting'))).toBe(true)
})

test('a name that Voice Memos has not written down yet is no failure, and leaves it running', async () => {
  const memos = useVoiceMemos()
  await makeMemoStore(['New Recording 2', 'New Recording'])
  writeFileSync(memos.file('memos.slow'), '')
  expect(await renameMemoViaUi({ ...request, verifyTimeoutMs: 20, verifyPollMs: 5 })).toMatchObject({
    verified: false,
    appliedPending: true,
  })
  expect(memos.isRunning()).toBe(true)

  memos.replace('osascript', '[ "$1" = - ] && cat > /dev/null; echo "ok;valAfterConfirm="')
  await expect(renameMemoViaUi({ ...request, verifyTimeoutMs: 0 })).rejects.toMatchObject({
    code: 'verify_failed',
    message:
      'UI rename ran, but CloudRecordings.db still shows "New Recording" (expected "- \\"Harbour\\""). Check Voice Memos on Mac.',
  })
})

test('whatever the title field holds after the edit, Voice Memos has the time to write the name down', async () => {
  const memos = useVoiceMemos()
  await makeMemoStore(['New Recording 2', 'New Recording'])
  // The second argument is the old title. Even that counts as a confirmed edit, so the outcome is
  // pending, where an empty field would have failed.
  memos.replace('osascript', '[ "$1" = - ] && cat > /dev/null; echo "ok;valAfterConfirm=$2"')
  expect(await renameMemoViaUi({ ...request, verifyTimeoutMs: 0 })).toMatchObject({ appliedPending: true })
})

test('Voice Memos stays open while it has yet to write down that a name was sent again', async () => {
  const memos = useVoiceMemos()
  await makeMemoStore(['Quay'])
  // Renames are confirmed with the new name but never reach the store, which goes on showing
  // "Quay". The first name therefore stays pending while the final one is found at once, so
  // closing has to heed both results.
  const osascript = `
    [ "$1" = - ] || exec '${memos.pathOf('osascript')}' "$@"
    cat > /dev/null; touch '${memos.file('memos.running')}'; echo "ok;valAfterConfirm=$3"`
  memos.replace('osascript', osascript)
  let now = Date.now()
  // Each look at the clock adds 20 seconds. The deadline lies 30 seconds on, so the first check
  // passes at 20 and the second stops at 40, after a single poll.
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => (now += 20_000))
  onTestFinished(() => clock.mockRestore())
  await renameMemoViaUiForceResync({ currentTitle: 'Quay', finalTitle: 'Quay', sourceId: 'memo-0' })
  expect(memos.isRunning()).toBe(true)
})

test('after a failed rename Voice Memos is left as it is', async () => {
  const memos = useVoiceMemos()
  await makeMemoStore(['New Recording'])
  const rename = renameMemoViaUi({ sourceId: 'memo-0', findTitle: 'Pier', newTitle: 'Quay' })
  await expect(rename).rejects.toMatchObject({ code: 'not_found' })
  // The error leaves the rename before the step that closes Voice Memos.
  expect(memos.isRunning()).toBe(true)
})

test('with two recordings of one name neither is renamed', async () => {
  const memos = useVoiceMemos()
  await makeMemoStore(['New Recording', 'New Recording', 'Caf\u00e9', 'Cafe\u0301'])
  await expect(renameMemoViaUi(request)).rejects.toMatchObject({ code: 'ambiguous' })
  // To the script they are one.
  const accented = { ...request, findTitle: 'Cafe\u0301', sourceId: 'memo-3' }
  await expect(renameMemoViaUi(accented)).rejects.toMatchObject({ code: 'ambiguous' })
  // The store is asked before the script runs, so not even a first attempt is logged.
  expect(existsSync(memos.file('memos.log'))).toBe(false)
})

// Only not_authorized and ambiguous are final; any other failure hands over to the script. The
// tool here never touches the store, so a verified title means that the script did the work.
test.each([
  ['{"result":"applied","valueAfter":"Harbour"}', 'the tool alone'],
  ['{"result":"not_found"}', 'the script next'],
  ['{"result":"unavailable","error":"not here"}', 'the script next'],
  ['no JSON', 'the script next'],
  ['{"result":"not_authorized"}', 'not_authorized'],
  ['{"result":"ambiguous","error":"Two of them"}', 'ambiguous'],
])('when the tool answers %s: %s', async (reply, then) => {
  const memos = useVoiceMemos()
  await makeMemoStore(['New Recording 2', 'New Recording'])
  const tool = makeCommand(
    memos.state,
    'axrename',
    `printf '%s\\n' "$@" > '${memos.file('args')}'; echo '${reply}'`,
  )
  // A queue-managed rename starts nothing itself, so Voice Memos has to be running already.
  writeFileSync(memos.file('memos.running'), '')
  vi.stubEnv('AXRENAME_PATH', tool)
  vi.stubEnv('PELLUCRANE_AX_RENAME', '1')
  const outcome = await renameMemoViaUi({ ...request, queueManaged: true, verifyTimeoutMs: 500 }).then(
    ({ verified }) => (verified ? 'the script next' : 'the tool alone'),
    ({ code }) => code,
  )
  expect(outcome).toBe(then)
  expect(readFileSync(memos.file('args'), 'utf8').trimEnd().split('\n')).toEqual([
    ...['--find', 'New Recording', '--new-title', '- "Harbour"'],
    ...['--date', '2025-12-31T23:59:00.000Z', '--duration', '1.5', '--hidden-first', '--skip-launch'],
  ])
  rmSync(memos.file('args'))

  vi.stubEnv('PELLUCRANE_AX_RENAME', 'true')
  // Only "1" turns the tool on. This takes memo-0 because its title is still the same whichever
  // way the first rename went.
  await renameMemoViaUi({ ...request, findTitle: 'New Recording 2', sourceId: 'memo-0' })
  expect(existsSync(memos.file('args'))).toBe(false)
})

// The second case lists a recording called "Not Authorized", which must not pass for a missing
// permission. The last has neither text nor exit code and still gets a message.
test.each([
  ['System Events got an error: osascript is not allowed assistive access. (-1719)', 1, 'not_authorized'],
  ['execution error: recording not found in UI: A || seen 1: Not Authorized, Today | ', 1, 'not_found'],
  ['Ambiguous', 1, 'ambiguous'],
  ['', null, 'failed'],
])('osascript fails with %j', (stderr, status, code) => {
  expect(mapUiRenameOsascriptError(stderr, status).code).toBe(code)
})

// AppleScript's "missing value" counts as an empty field unless that is the very name asked for.
// The value ends at the first semicolon, so "Something; else" is read as "Something", which is
// enough.
test.each([
  ['ok;valAfterConfirm=', 'Quay', false],
  ['ok;valAfterConfirm=missing value', 'Quay', false],
  ['ok;valAfterConfirm=missing value', 'missing value', true],
  ['ok;valAfterConfirm=Something; else', 'Quay', true],
])('%j after naming it %s', (output, title, isConfirmed) => {
  expect(parseAxConfirmedFromScriptOutput(output, title)).toBe(isConfirmed)
})
