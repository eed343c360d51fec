import { askCommand, runChild } from '../../runtime/runChild.ts'

/** The app's own program. Its daemon, whose path is almost the same, always runs. */
const FIND_APP = ['-f', String.raw`VoiceMemos\.app/Contents/MacOS/VoiceMemos`]
const FIND_MS = 4000

/** Its process was called "Voice Memos" on earlier systems. */
const ASK_FOR_APP =
  'tell application "System Events" to (name of processes) contains "VoiceMemos" or (name of processes) contains "Voice Memos"'
const QUIT_APP = 'tell application "VoiceMemos" to quit'
/** macOS may ask the user first whether this program may control another. */
const ANSWER_MS = 60_000
const QUIT_MS = 8000

const namesProcess = (output: string | null) => /^\s*\d+\s*$/m.test(output ?? '')

/** Holds everything up while it asks, so it's for the command line alone. */
export function isVoiceMemosRunning() {
  const answer = askCommand('osascript', ['-e', ASK_FOR_APP], { timeoutMs: ANSWER_MS })
  return answer === null
    ? namesProcess(askCommand('pgrep', FIND_APP, { timeoutMs: FIND_MS }))
    : answer.toLowerCase() === 'true'
}

/** Holds everything up while it asks, so it's for the command line alone. */
export function quitVoiceMemosIfRunning() {
  if (isVoiceMemosRunning()) askCommand('osascript', ['-e', QUIT_APP], { timeoutMs: QUIT_MS })
}

/** For a command whose failure is an answer, too. The code is null when it couldn't be started or was killed. */
export async function spawnAsync(command: string, args: readonly string[], timeoutMs = 8000) {
  try {
    const { code, stdout, stderr } = await runChild(command, args, { timeoutMs })
    return { code, stdout: stdout.toString('utf8'), stderr }
  } catch {
    return { code: null, stdout: '', stderr: '' }
  }
}

export const isVoiceMemosRunningAsync = async () =>
  namesProcess((await spawnAsync('pgrep', FIND_APP, FIND_MS)).stdout)

export async function quitVoiceMemosAsync() {
  if (await isVoiceMemosRunningAsync()) await spawnAsync('osascript', ['-e', QUIT_APP], QUIT_MS)
}
