import { APP_DISPLAY_NAME } from '../app/product.ts'
import { isMac } from '../runtime/hostPlatform.ts'
import { type ChildResult, runChild } from '../runtime/runChild.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { NotesAccessStatus } from '../shared/notesAccess.ts'

/** Notes didn't do what it was asked. People read the message as it stands. */
export class AppleNotesAutomationError extends Error {
  override name = 'AppleNotesAutomationError'
  readonly code: Exclude<NotesAccessStatus, 'granted'>

  constructor(code: AppleNotesAutomationError['code'], message: string) {
    super(message)
    this.code = code
  }
}

const NOT_AUTHORIZED = `${APP_DISPLAY_NAME} needs permission to control Notes. Enable it in System Settings → Privacy & Security → Automation, then try again.`

/** macOS words a refusal in more than one way. The number is that of an app which may not control another. */
const REFUSAL = /-1743|not authorized|not allowed to send keystrokes|AppleEvent.*not allowed/i
const FAILURE_CHARS = 300
const DEFAULT_ACTION = 'access Apple Notes'

export function mapOsascriptError(stderr: string, code: number | null, action = DEFAULT_ACTION) {
  const failure = stderr.trim() || `osascript exited with code ${code ?? 'unknown'}`
  return REFUSAL.test(failure)
    ? new AppleNotesAutomationError('not_authorized', NOT_AUTHORIZED)
    : new AppleNotesAutomationError('failed', `Could not ${action}: ${failure.slice(0, FAILURE_CHARS)}`)
}

/** Without a time limit: Notes may take long, and so may the user whom macOS asks first. */
async function runOsascript(
  args: readonly string[],
  action: string,
  unsupported: string,
  signal?: AbortSignal,
) {
  if (!isMac()) throw new AppleNotesAutomationError('unsupported', unsupported)
  let done: ChildResult
  try {
    done = await runChild('osascript', args, { signal })
  } catch (error) {
    // The reason why the caller ended the script.
    if (error instanceof AppleNotesAutomationError) throw error
    throw new AppleNotesAutomationError('failed', `Could not launch osascript: ${errorMessage(error)}`)
  }
  if (done.code !== 0) throw mapOsascriptError(done.stderr, done.code, action)
  return done.stdout.toString('utf8').trim()
}

interface RunOptions {
  action?: string
  /** Ends the script, which fails then. */
  signal?: AbortSignal | undefined
}

/** Answers the value of the script's last expression. */
export const runJxa = (script: string, { action = DEFAULT_ACTION, signal }: RunOptions = {}) =>
  runOsascript(
    ['-l', 'JavaScript', '-e', script],
    action,
    'Apple Notes integration is only available on macOS.',
    signal,
  )

/**
 * A text for `runJxa` that has the script's `pellucraneRun` answer for these arguments. Named `run`, osascript would call it
 * by itself, without any.
 */
export const callJxa = (script: string, ...args: string[]) =>
  `const argv = ${JSON.stringify(args)}\n${script}\npellucraneRun(argv)\n`

/** Answers what the script's run handler returns for these arguments. */
export const runAppleScript = (script: string, args: readonly string[], { action = DEFAULT_ACTION } = {}) =>
  runOsascript(['-e', script, ...args], action, 'Apple Notes is only available on macOS.')
