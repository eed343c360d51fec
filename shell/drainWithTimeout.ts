/** Waits for the work, but no longer than that. Nothing that goes wrong there may keep the app from quitting. */
export async function drainWithTimeout(work: () => Promise<unknown>, timeoutMs: number) {
  let timer: NodeJS.Timeout | undefined
  const timeout = new Promise<'timeout'>((resolve) => {
    timer = setTimeout(resolve, Math.max(0, timeoutMs), 'timeout')
  })
  const drained = async () => {
    try {
      await work()
      return 'drained'
    } catch {
      return 'failed'
    }
  }
  try {
    return await Promise.race([drained(), timeout])
  } finally {
    clearTimeout(timer)
  }
}
