/*
 * Starts the built programs as real processes, interrupts them while a transcription tool runs,
 * and checks that nothing is left behind and that the next process finishes the recording. Another
 * test lets a watcher with a mismatched Node take itself out of launchd. The processes share the
 * library folder with the test, which reads their results from the index, so that folder is
 * removed after each test. The command line and the server must have been built into dist.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { HEARD, makeMemoLibrary } from '../../test/memoLibrary.ts'
import { makeCommand, useStandIns } from '../../test/standIns.ts'
import { getTitleSuggestion } from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { writeLibraryHorizon } from '../processing/libraryHorizon.ts'
import { markFirstUseComplete } from '../profile/firstUse.ts'
import { getLaunchAgentStatus, LAUNCH_AGENT_LABEL, REPO_ROOT, resolveCliEntry } from './launchAgent.ts'

afterEach(() => removeFolder(WORKBENCH_HOME))

const SERVER = join(REPO_ROOT, 'dist', 'src', 'api', 'main.js')

/** Some process that works on the library. */
function startProcess(args: readonly string[], env: NodeJS.ProcessEnv) {
  // The given variables come last and so win over those of the test run.
  const worker = spawn(process.execPath, args, {
    env: { ...process.env, WORKBENCH_API_PORT: '0', ...env },
    stdio: ['ignore', 'ignore', 'inherit'],
  })
  // Listening begins at once, so an exit that comes before end is called isn't missed.
  const ended = once(worker, 'exit')
  onTestFinished(() => void worker.kill('SIGKILL'))
  return {
    async end(signal: NodeJS.Signals) {
      worker.kill(signal)
      // The first argument of the exit event is the code, which is null when a signal killed the
      // process.
      return (await ended)[0]
    },
  }
}

const isRunning = (pid: number) => {
  try {
    // Signal 0 delivers nothing and only checks that the process exists; kill throws when it
    // doesn't.
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

// The last column is the exit code: 0 where the program handles the signal and ends by itself,
// null where the signal ends it.
test.each([
  ['SIGTERM', 'the watcher alone', [resolveCliEntry(), 'watch:run'], 0],
  ['SIGINT', 'the server', [SERVER], 0],
  ['SIGTERM', 'a batch run', [resolveCliEntry(), 'analyze:run'], null],
] as const)(
  '%s ends %s and the tool that runs for it; the next one takes up the recording again',
  async (signal, _name, args, code) => {
    await makeMemoLibrary(['a'])
    markFirstUseComplete()
    writeLibraryHorizon(new Date(0))
    const folder = makeTempFolder('pellucrane-ended-')
    onTestFinished(() => removeFolder(folder))
    // A temporary folder of its own lets the test see whatever the process leaves there.
    const TMPDIR = join(folder, 'tmp')
    mkdirSync(TMPDIR)
    const pidFile = join(folder, 'pid')
    // The move makes the pid file appear only once it is fully written. With exec, sleep keeps the
    // shell's pid, so the number in the file is that of the tool still running.
    const endless = makeCommand(
      folder,
      'whisper-cli',
      `echo $$ > ${pidFile}.new; mv ${pidFile}.new ${pidFile}; exec sleep 600`,
    )

    // However often: the recording has no part in it.
    for (let times = 0; times < 2; times++) {
      const interrupted = startProcess(args, { TMPDIR, WHISPER_CPP_BIN: endless })
      await expect.poll(() => existsSync(pidFile)).toBe(true)
      expect(await interrupted.end(signal)).toBe(code)
      // The tool may outlive its parent for a moment, hence the polling.
      await expect.poll(() => isRunning(Number(readFileSync(pidFile, 'utf8')))).toBe(false)
      expect(readdirSync(TMPDIR)).toEqual([])
      expect(withIndex((index) => getTranscript(index, 'a'))).toBeNull()
      // Otherwise the next round would find the old file at once and send its signal before the
      // tool had started.
      rmSync(pidFile)
    }

    // Without the endless tool, the recording can now be finished.
    const next = startProcess(args, { TMPDIR })
    await expect.poll(() => withIndex((index) => getTitleSuggestion(index, 'a')?.status)).toBe('ready')
    expect(withIndex((index) => getTranscript(index, 'a')?.text)).toBe(HEARD)
    // The batch run may have ended by itself.
    expect([0, code]).toContain(await next.end(signal))
  },
)

test('an agent that an update of Node has left without its database makes room for the app’s own watcher', async () => {
  const { state } = useStandIns()
  writeFileSync(join(state, `launchctl.agent.${LAUNCH_AGENT_LABEL}`), '')
  // Loaded before the command line, this changes the ABI number that native modules are checked
  // against, as another Node would.
  const update = `Object.defineProperty(process, 'versions', { value: { ...process.versions, modules: '1' } })`
  const args = ['--import', `data:text/javascript,${update}`, resolveCliEntry(), 'watch:run']
  // leaveWorkToApp boots the agent out only if this variable bears its label, so a watcher started
  // by hand leaves launchd alone.
  startProcess(args, { XPC_SERVICE_NAME: LAUNCH_AGENT_LABEL })
  await expect.poll(() => getLaunchAgentStatus().loaded).toBe(false)
})
