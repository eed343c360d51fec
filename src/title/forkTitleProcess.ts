import { fork } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { constants } from 'node:os'
import type { TitleProcess } from './utilityTitleBackend.ts'

/** Starts the title process without the desktop shell. */
export function forkTitleProcess(entry = new URL('./titleWorker.js', import.meta.url)): TitleProcess {
  const child = fork(entry)
  const events = new EventEmitter()
  child.on('message', (message) => events.emit('message', message))
  // Also comes when the process couldn't even start, which tells it as an error first.
  child.on('error', () => {})
  child.on('close', (code, signal) =>
    events.emit('exit', code ?? 128 + constants.signals[signal ?? 'SIGKILL']),
  )
  return Object.assign(events, {
    // With too many files open there is nothing to send to, as the end of the process then tells.
    postMessage: (message: unknown) => void child.send?.(message as object, () => {}),
    kill: () => child.kill('SIGKILL'),
  })
}
