import { fork } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { existsSync } from 'node:fs'
import { constants } from 'node:os'
import { findOnPath } from './binaries.ts'

/** A process that works for the app, as the app sees it. */
export interface HelperProcess {
  on(event: 'message', listener: (message: unknown) => void): unknown
  on(event: 'exit', listener: (code: number) => void): unknown
  postMessage(message: unknown): void
  /** At once, whatever it is doing: it may not listen to anything gentler. */
  kill(): unknown
}

/** An update of Node removes the file of the old one, which a watcher may run in for weeks after. */
const findNode = () =>
  existsSync(process.execPath) ? process.execPath : (findOnPath('node') ?? process.execPath)

/** Starts a module of the app in a process of its own, without the desktop shell. */
export function forkHelper(module: URL, env = process.env): HelperProcess {
  const child = fork(module, { env, execPath: findNode() })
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
