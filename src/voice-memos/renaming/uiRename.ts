import { setTimeout as wait } from 'node:timers/promises'
import { APP_DISPLAY_NAME } from '../../app/product.ts'
import { isMac } from '../../runtime/hostPlatform.ts'
import { type ChildResult, runChild } from '../../runtime/runChild.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import { axRenameEnabled, runAxRename, WINDOW_WORK_MS } from './axRename.ts'
import { isTitleOfAnother, readSyncedStoreTitle, titlePersistedInSyncedStore } from './readStoreTitles.ts'
import { isVoiceMemosRunning, quitVoiceMemosIfRunning } from './voiceMemosApp.ts'
import { RENAME_SCRIPT } from './windowScripts.ts'

type UiRenameCode = 'not_authorized' | 'not_found' | 'ambiguous' | 'failed' | 'verify_failed'

/** Voice Memos didn't take the name. People read the message as it stands. */
export class UiRenameError extends Error {
  override name = 'UiRenameError'
  readonly code: UiRenameCode

  constructor(code: UiRenameCode, message: string) {
    super(message)
    this.code = code
  }
}

const NOT_FOUND = 'Could not find that recording in the Voice Memos UI.'
const AMBIGUOUS = 'Multiple Voice Memos recordings matched — skipped to avoid renaming the wrong memo.'
const permissionNeeded = (program: string) =>
  `Accessibility permission required. System Settings → Privacy & Security → Accessibility — enable ${program}, then retry.`

export function mapUiRenameOsascriptError(stderr: string, code: number | null) {
  const failure = stderr.trim() || `osascript exited with code ${code ?? 'unknown'}`
  // First, since it names what stands in the list, and a recording may be called anything.
  if (/recording not found/i.test(failure)) {
    return new UiRenameError('not_found', `${NOT_FOUND} ${failure.slice(0, 200)}`)
  }
  if (/not allowed assistive access|-1719|not authorized|not allowed to send keystrokes/i.test(failure)) {
    return new UiRenameError('not_authorized', permissionNeeded('Terminal (or the app running this command)'))
  }
  return /ambiguous/i.test(failure)
    ? new UiRenameError('ambiguous', AMBIGUOUS)
    : new UiRenameError('failed', `Voice Memos UI rename failed: ${failure.slice(0, 400)}`)
}

async function runOsascriptWithArgv(script: string, args: readonly string[]) {
  if (!isMac()) throw new UiRenameError('failed', 'Voice Memos UI rename is only available on macOS.')
  let done: ChildResult
  try {
    done = await runChild('osascript', ['-', ...args], { input: script, timeoutMs: WINDOW_WORK_MS })
  } catch (error) {
    throw new UiRenameError('failed', `Could not launch osascript: ${errorMessage(error)}`)
  }
  if (done.timedOut) {
    throw new UiRenameError(
      'failed',
      'Voice Memos rename timed out. Grant Automation/Accessibility permission and retry.',
    )
  }
  if (done.code !== 0) throw mapUiRenameOsascriptError(done.stderr, done.code)
  return done.stdout.toString('utf8').trim()
}

/** Whatever the title field holds after the edit counts: Voice Memos may tidy a name. Its store tells whether it took it. */
export function parseAxConfirmedFromScriptOutput(output: string, newTitle: string) {
  const value = /valAfterConfirm=([^;]*)/.exec(output)?.[1]?.trim() ?? ''
  return value === newTitle.trim() || (value !== '' && value !== 'missing value')
}

interface WindowRename {
  findTitle: string
  newTitle: string
  /** The recording's id in the store, which then tells whether the name has arrived. */
  sourceId?: string
  /** Somebody else starts Voice Memos and quits it. */
  queueManaged?: boolean
}

async function renameViaAppleScriptAdapter({ findTitle, newTitle, sourceId, queueManaged }: WindowRename) {
  // The script takes the first row of that name, and the window shows nothing else to tell two apart.
  if (sourceId !== undefined && isTitleOfAnother(sourceId, findTitle)) {
    throw new UiRenameError('ambiguous', AMBIGUOUS)
  }
  const wasRunningBefore = queueManaged || isVoiceMemosRunning()
  const output = await runOsascriptWithArgv(RENAME_SCRIPT, [
    findTitle,
    newTitle,
    wasRunningBefore ? '1' : '0',
  ])
  if (!output.startsWith('ok')) {
    throw new UiRenameError('failed', `Unexpected osascript result: ${output || '(empty)'}`)
  }
  return parseAxConfirmedFromScriptOutput(output, newTitle)
}

async function renameViaAxAdapter({ findTitle, newTitle, sourceId, queueManaged = false }: WindowRename) {
  const reply = await runAxRename({ findTitle, newTitle, sourceId, skipLaunch: queueManaged })
  const refuse = (code: UiRenameCode, message: string) => new UiRenameError(code, reply.error || message)
  switch (reply.result) {
    case 'applied':
      return reply.valueAfter.trim() !== ''
    case 'not_authorized':
      throw refuse('not_authorized', permissionNeeded(`${APP_DISPLAY_NAME} (or Terminal)`))
    case 'not_found':
      throw refuse('not_found', NOT_FOUND)
    case 'ambiguous':
      throw refuse('ambiguous', AMBIGUOUS)
    default:
      throw refuse('failed', 'Voice Memos AX rename failed.')
  }
}

async function renameInWindow(rename: WindowRename) {
  if (!axRenameEnabled()) return renameViaAppleScriptAdapter(rename)
  try {
    return await renameViaAxAdapter(rename)
  } catch (error) {
    const isFinal =
      error instanceof UiRenameError && (error.code === 'not_authorized' || error.code === 'ambiguous')
    if (isFinal) throw error
    return renameViaAppleScriptAdapter(rename)
  }
}

function isStored(sourceId: string, title: string) {
  try {
    return titlePersistedInSyncedStore(sourceId, title)
  } catch {
    // The window has the name. A store that can't be read just now doesn't make that a failure.
    return false
  }
}

export interface UiRenameResult {
  findTitle: string
  newTitle: string
  /** The store shows the new title. */
  verified: boolean
  liveTitle: string | null
  /** The title field held a name after the edit. */
  axConfirmed: boolean
  /** Voice Memos has the name and will write it down later. */
  appliedPending?: true
}

type RenameRequest = WindowRename & { verifyTimeoutMs?: number; verifyPollMs?: number }

async function renameAndVerify({
  verifyTimeoutMs = 30_000,
  verifyPollMs = 400,
  ...request
}: RenameRequest): Promise<UiRenameResult> {
  const findTitle = request.findTitle.trim()
  const newTitle = request.newTitle.trim()
  if (!findTitle) throw new UiRenameError('failed', 'findTitle must be non-empty')
  if (!newTitle) throw new UiRenameError('failed', 'newTitle must be non-empty')
  const { sourceId } = request
  const axConfirmed = await renameInWindow({ ...request, findTitle, newTitle })
  const result = { findTitle, newTitle, axConfirmed }

  let verified = false
  if (sourceId !== undefined) {
    const deadline = Date.now() + verifyTimeoutMs
    while (!verified && Date.now() < deadline) {
      verified = isStored(sourceId, newTitle)
      if (!verified) await wait(verifyPollMs)
    }
    if (!verified && axConfirmed) return { ...result, verified, liveTitle: null, appliedPending: true }
    if (!verified) {
      const [current, expected] = [readSyncedStoreTitle(sourceId), newTitle].map((title) =>
        JSON.stringify(title),
      )
      throw new UiRenameError(
        'verify_failed',
        `UI rename ran, but CloudRecordings.db still shows ${current} (expected ${expected}). Check Voice Memos on Mac.`,
      )
    }
  }
  return { ...result, verified, liveTitle: verified ? newTitle : null }
}

/** While Voice Memos has yet to write a name down, it stays open. */
function closeIfItWas(wasRunningBefore: boolean, ...renames: UiRenameResult[]) {
  if (!wasRunningBefore && !renames.some(({ appliedPending }) => appliedPending)) quitVoiceMemosIfRunning()
}

/** Has Voice Memos itself rename a recording, as a person would, so that it tells the user's other devices. */
export async function renameMemoViaUi(request: RenameRequest) {
  const wasRunningBefore = request.queueManaged || isVoiceMemosRunning()
  const result = await renameAndVerify(request)
  closeIfItWas(wasRunningBefore, result)
  return result
}

/**
 * Renames a recording to almost its final title first. Voice Memos sends only changes to other devices, and the Mac may show
 * that title already.
 */
export async function renameMemoViaUiForceResync({
  currentTitle,
  finalTitle,
  ...recording
}: { currentTitle: string; finalTitle: string } & Pick<WindowRename, 'sourceId' | 'queueManaged'>) {
  const title = finalTitle.trim()
  if (!currentTitle.trim() || !title) throw new UiRenameError('failed', 'titles must be non-empty')
  const almost = `${title} ·`
  const wasRunningBefore = recording.queueManaged || isVoiceMemosRunning()
  const intermediate = await renameAndVerify({ ...recording, findTitle: currentTitle, newTitle: almost })
  // Voice Memos stays open in between: on its way out it wouldn't take the final title any more.
  const final = await renameAndVerify({ ...recording, findTitle: almost, newTitle: title })
  closeIfItWas(wasRunningBefore, intermediate, final)
  return { intermediate, final }
}
