import { setTimeout as wait } from 'node:timers/promises'
import { isMac } from '../../runtime/hostPlatform.ts'
import { runChild } from '../../runtime/runChild.ts'
import { axRenameEnabled, runAxPrepareOffScreen, runAxRestoreWindow, WINDOW_WORK_MS } from './axRename.ts'
import { isVoiceMemosRunningAsync, quitVoiceMemosAsync, spawnAsync } from './voiceMemosApp.ts'
import { PARK_WINDOW_SCRIPT, restoreWindowScript } from './windowScripts.ts'

const STARTED_MS = 1000

interface QueueSession {
  launchedByUs: boolean
  /** Where the window was, or null when it wasn't moved by script. No window can be made to remember that itself. */
  place: string | null
}

/** There while the queue holds Voice Memos. */
let queueSession: QueueSession | null = null

/** One that hangs would hold up the queue for good. */
async function runQueueWindowScript(script: string) {
  if (!isMac()) return ''
  const { code, stdout } = await runChild('osascript', ['-e', script], { timeoutMs: WINDOW_WORK_MS })
  if (code !== 0) throw new Error(`queue window script exited ${code ?? 'unknown'}`)
  return stdout.toString('utf8').trim()
}

async function succeeds(work: () => Promise<void>) {
  try {
    await work()
    return true
  } catch {
    return false
  }
}

/** Starts Voice Memos behind all other windows and puts its own out of sight. Once, until it's released. */
export async function prepareVoiceMemosForQueue() {
  if (queueSession) return
  const wasRunningBefore = await isVoiceMemosRunningAsync()
  if (!wasRunningBefore) {
    await spawnAsync('open', ['-gj', '-a', 'VoiceMemos'])
    await wait(STARTED_MS)
  }
  const session: QueueSession = { launchedByUs: !wasRunningBefore, place: null }
  queueSession = session
  if (axRenameEnabled() && (await succeeds(runAxPrepareOffScreen))) return
  const [place = null] = /^\{-?\d+, -?\d+\}$/.exec(await runQueueWindowScript(PARK_WINDOW_SCRIPT)) ?? []
  session.place = place
}

/** Gives Voice Memos back to the user as it was. */
export async function releaseVoiceMemosFromQueue() {
  if (!queueSession) return
  const { launchedByUs, place } = queueSession
  queueSession = null
  try {
    // Only who moved it knows where it was.
    if (place) await runQueueWindowScript(restoreWindowScript(place))
    else if (axRenameEnabled()) await succeeds(runAxRestoreWindow)
  } finally {
    if (launchedByUs) await quitVoiceMemosAsync()
  }
}
