import { type ChildOptions, type ChildResult, runChild } from './runChild.ts'

/** Far more than any of them takes on the slowest Mac. */
const PATIENCE_MS = 20 * 60_000
const PATIENCE_PER_SECOND_MS = 10_000
const TRY_AGAIN_MS = 20_000

interface ToolOptions extends Omit<ChildOptions, 'timeoutMs'> {
  /** How much sound the tool has to write down. */
  soundSeconds?: number | undefined
}

/** Says why a tool was ended, which had no time to say anything itself. */
function withReason(result: ChildResult): ChildResult {
  if (result.code !== null) return result
  const reason = result.timedOut ? 'It hung and was ended.' : 'It ended before it was done.'
  return { ...result, stderr: `${result.stderr}\n${reason}` }
}

/**
 * Runs one of the tools that hear and cut sound. One that hangs is given up, or no other recording would ever have its turn.
 * One that was ended from outside, as the system does when memory runs short, gets another try a little later.
 */
export async function runTool(
  command: string,
  args: readonly string[],
  { soundSeconds = 0, ...options }: ToolOptions = {},
) {
  const timeoutMs = PATIENCE_MS + soundSeconds * PATIENCE_PER_SECOND_MS
  const run = () => runChild(command, args, { ...options, timeoutMs })
  const result = await run()
  // Output that was taken already can't be taken back.
  if (result.code !== null || result.timedOut || options.onStdout) return withReason(result)
  await new Promise((resolve) => {
    setTimeout(resolve, TRY_AGAIN_MS)
    options.signal?.addEventListener('abort', resolve, { once: true })
  })
  return withReason(await run())
}
