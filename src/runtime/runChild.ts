import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { startTimer } from './startTimer.ts'

export interface ChildOptions {
  cwd?: string
  env?: NodeJS.ProcessEnv
  /** The child is killed after this time, and the result says so. While the Mac sleeps, hardly any of it passes. */
  timeoutMs?: number
  /** Kills the child at once; the call then rejects with the signal's reason. */
  signal?: AbortSignal | undefined
  input?: string | Uint8Array
  /** Told the child's process id. */
  onStart?: (pid: number) => void
  /** Takes the output as it comes, instead of gathering it in `stdout`. */
  onStdout?: (chunk: Buffer) => void
  /** The child ends by itself, and takes its own children along, when nobody reads it any more. Killed, it would leave them. */
  endsUnread?: boolean
}

export interface ChildResult {
  /** Null when the child was killed. */
  code: number | null
  stdout: Buffer
  stderr: string
  timedOut: boolean
}

/** What ffmpeg ends with when it's told to end by a signal. */
const FFMPEG_ENDED = 255
/** How long this process may need to learn that it's to end, too. */
const SHARED_END_MS = 1000

const running = new Set<ChildProcess>()

// Left alone, a tool would work on for minutes, for nobody.
process.on('exit', () => {
  for (const child of running) child.kill('SIGKILL')
})

/**
 * Runs a tool to its end. A non-zero exit is a result, since tools disagree on what it means; only a tool that
 * can't be started, or an abort, rejects. When this settles the child is gone, so its files can be removed.
 */
export function runChild(command: string, args: readonly string[], options: ChildOptions = {}) {
  const { cwd, env, timeoutMs, signal, input, onStart, onStdout, endsUnread = false } = options
  return new Promise<ChildResult>((resolve, reject) => {
    if (signal?.aborted) return reject(signal.reason)
    const child = spawn(command, args, {
      cwd,
      env,
      stdio: [input === undefined ? 'ignore' : 'pipe', 'pipe', 'pipe'],
    })
    if (!endsUnread) running.add(child)
    if (child.pid !== undefined) onStart?.(child.pid)
    const stdout: Buffer[] = []
    const stderr: Buffer[] = []
    let timedOut = false
    let failure: Error | undefined

    const kill = () => {
      child.kill('SIGKILL')
      // A grandchild may hold the pipes open for as long as it likes.
      child.stdout?.destroy()
      child.stderr?.destroy()
    }
    const stopTimer =
      timeoutMs === undefined
        ? undefined
        : startTimer(timeoutMs, () => {
            timedOut = true
            kill()
          })
    signal?.addEventListener('abort', kill, { once: true })

    child.stdout?.on('data', (chunk: Buffer) => {
      if (!onStdout) return stdout.push(chunk)
      try {
        onStdout(chunk)
      } catch (error) {
        failure ??= error as Error
        kill()
      }
    })
    child.stderr?.on('data', (chunk: Buffer) => stderr.push(chunk))
    // A tool that stops reading early is judged by its exit code, not by the broken pipe.
    child.stdin?.on('error', () => {})
    child.stdin?.end(input)

    const settle = (work: () => void) => {
      running.delete(child)
      stopTimer?.()
      signal?.removeEventListener('abort', kill)
      work()
    }
    child.on('error', (error) => settle(() => reject(signal?.aborted ? signal.reason : error)))
    child.on('close', (code, endSignal) => {
      const end = () =>
        settle(() => {
          if (signal?.aborted) reject(signal.reason)
          else if (failure) reject(failure)
          else
            resolve({
              code,
              stdout: Buffer.concat(stdout),
              stderr: Buffer.concat(stderr).toString('utf8'),
              timedOut,
            })
        })
      // Ctrl-C and a shutdown reach the child and this process together. Told at once, its caller would still have the
      // time to note that the work failed.
      const isEndedFromOutside = !child.killed && (endSignal !== null || code === FFMPEG_ENDED)
      if (isEndedFromOutside) setTimeout(end, SHARED_END_MS)
      else end()
    })
  })
}

const ERROR_TEXT_CHARS = 500

/** What a failed tool had to say: the end of its error output, where tools put the reason. */
export const errorTail = (stderr: string) => stderr.trim().slice(-ERROR_TEXT_CHARS)

/** The trimmed answer of a quick command, or null when it can't be started, fails or hangs. */
export function askCommand(
  command: string,
  args: readonly string[],
  options: { cwd?: string; timeoutMs: number },
) {
  try {
    return execFileSync(command, args, {
      cwd: options.cwd,
      timeout: options.timeoutMs,
      killSignal: 'SIGKILL',
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
    }).trim()
  } catch {
    return null
  }
}
