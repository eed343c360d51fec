import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { makeCommand, useStandIns } from '../../../test/standIns.ts'
import { pretendPlatform } from '../../runtime/hostPlatform.ts'
import { runAxRename, runAxSessionCheck } from './axRename.ts'
import { isMacSessionLocked } from './screenLock.ts'
import { prepareVoiceMemosForQueue, releaseVoiceMemosFromQueue } from './windowControl.ts'

beforeEach(() => {
  pretendPlatform('darwin')
  return () => {
    pretendPlatform()
    vi.unstubAllEnvs()
  }
})

// In the second case the tool fails to park but would answer a restore. The script moved the
// window, so the script has to put it back, or the old place would be lost.
test.each([
  ['by script', '0', 'exit 1'],
  ['by script where the tool cannot', '1', '[ "$1" = --restore-window ] && echo {}'],
])('Voice Memos is put out of sight %s, and back as it was', async (_, axRename, tool) => {
  const { state } = useStandIns()
  vi.stubEnv('PELLUCRANE_AX_RENAME', axRename)
  vi.stubEnv('AXRENAME_PATH', makeCommand(state, 'axrename', tool))
  const running = join(state, 'memos.running')
  const place = () => readFileSync(join(state, 'memos.place'), 'utf8')
  for (const wasRunning of [false, true]) {
    if (wasRunning) writeFileSync(running, '')
    await prepareVoiceMemosForQueue()
    // The second call must do nothing. Parking again would record {3200, 2400} as the place to
    // return to, and would take the app for one that the user had started.
    await prepareVoiceMemosForQueue()
    expect(existsSync(running)).toBe(true)
    expect(place()).toBe('{3200, 2400}\n')
    await releaseVoiceMemosFromQueue()
    expect(place()).toBe('{-20, 40}\n')
    expect(existsSync(running)).toBe(wasRunning)
  }
})

test('Voice Memos is quit also when its window cannot be put back', async () => {
  const mac = useStandIns()
  await prepareVoiceMemosForQueue()
  // Only the window scripts open with a comment line, so they fail while the quit still gets
  // through.
  mac.replace('osascript', `case "$2" in "-- "*) exit 1 ;; esac; exec '${mac.pathOf('osascript')}' "$@"`)
  await expect(releaseVoiceMemosFromQueue()).rejects.toThrow('queue window script exited 1')
  expect(existsSync(join(mac.state, 'memos.running'))).toBe(false)
})

test.each([
  ['"CGSSessionScreenIsLocked" = Yes', true],
  ['"CGSSessionScreenIsLocked"=Yes', true],
  ['"CGSSessionScreenIsLocked" = No', false],
  ['', false],
])('%j means a locked screen: %j', async (facts, isLocked) => {
  useStandIns().answer('ioreg', facts)
  expect(await isMacSessionLocked()).toBe(isLocked)
})

test('the tool says what it cannot do, and why it failed', async () => {
  const { state } = useStandIns()
  // Both titles begin with dashes, yet must not be taken for options.
  const rename = () => runAxRename({ findTitle: '--old', newTitle: '-new' })
  expect(await rename()).toEqual({
    result: 'unavailable',
    error: "this build of axrename can't reach the window of Voice Memos",
    valueAfter: '',
  })
  expect(await runAxSessionCheck()).toEqual({ locked: false })
  const failsWith = async (script: string) => {
    vi.stubEnv('AXRENAME_PATH', makeCommand(state, 'axrename', script))
    return rename().catch(String)
  }
  expect(await failsWith('exit 3')).toBe('Error: axrename exited 3')
  // What the tool writes to standard error comes before its exit code as the reason, and its
  // standard output is left out.
  expect(await failsWith('echo out; echo why >&2; exit 1')).toBe('Error: why')
  expect(await failsWith('echo sorry')).toBe('Error: axrename returned invalid JSON: sorry\n')
  vi.stubEnv('AXRENAME_PATH', join(state, 'none'))
  await expect(rename()).rejects.toThrow(`axrename binary not found at ${join(state, 'none')}`)
})
