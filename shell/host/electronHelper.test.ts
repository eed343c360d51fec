/*
 * Checks how helper processes end, with Electron's fork replaced by a shell that ignores SIGTERM.
 * `fork` gives the helper, its events and a promise of the signal that ended it.
 */
import { app } from 'electron'
import { expect, test, vi } from 'vitest'
import { forkHelper } from './electronHelper.ts'

/** As much of Electron as a helper process needs: here it's one that hears no gentle word. */
vi.mock('electron', async () => {
  const { spawn } = await import('node:child_process')
  const { EventEmitter } = await import('node:events')
  return {
    app: new EventEmitter(),
    utilityProcess: { fork: () => spawn('sh', ['-c', "trap '' TERM; exec sleep 60"]) },
  }
})

const fork = () => {
  const helper = forkHelper(new URL('./worker.js', import.meta.url), { name: 'Titles', env: {} })
  const events = helper as unknown as NodeJS.EventEmitter
  const signal = new Promise((resolve) => events.once('exit', (_, name) => resolve(name)))
  return { helper, events, signal }
}

test('a helper process is gone when the app wants it so, and at the latest when the app ends', async () => {
  const stopped = fork()
  const left = fork()
  stopped.helper.kill()
  expect(await stopped.signal).toBe('SIGKILL')
  // One listener is left for two helpers: the one that ended has taken its own away.
  expect(app.listenerCount('quit')).toBe(1)
  app.emit('quit')
  expect(await left.signal).toBe('SIGKILL')
})

test('one that runs out of memory takes nobody along', async () => {
  const { helper, events, signal } = fork()
  // An `error` event that nobody listens to would throw right here.
  events.emit('error', 'FatalError', 'v8', '{}')
  helper.kill()
  await signal
})
