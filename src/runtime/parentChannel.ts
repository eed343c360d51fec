/** How a helper process talks with the app. */
export interface ParentChannel<Sent, Received> {
  send(message: Sent): void
  listen(listener: (message: Received) => void): void
}

/** The desktop shell gives its helper processes this instead of Node's own channel. */
interface ParentPort {
  on(event: 'message', listener: (event: { data: unknown }) => void): unknown
  postMessage(message: unknown): void
}

/** For a process that is nothing without the app, and ends when the app does. */
export function openParentChannel<Sent, Received>(): ParentChannel<Sent, Received> {
  const { parentPort } = process as { parentPort?: ParentPort }
  if (parentPort) {
    return {
      send: (message) => parentPort.postMessage(message),
      listen: (listener) => void parentPort.on('message', ({ data }) => listener(data as Received)),
    }
  }
  if (!process.send) throw new Error('This process must run as a child process of the app.')
  // The app is gone, and nothing here is worth keeping. A mere exit while the title model writes would be reported as a crash.
  process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'))
  return {
    send: (message) => void process.send?.(message),
    listen: (listener) => void process.on('message', (message) => listener(message as Received)),
  }
}

/** A message needs a moment to leave. */
const GOODBYE_MS = 250

export const exitAfterGoodbye = (code: number) => setTimeout(() => process.exit(code), GOODBYE_MS)
