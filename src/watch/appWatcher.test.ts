/*
 * Checks that two overlapping pauses share one stopped watcher, and that a new one starts only
 * after the last of them resumes.
 */
import { expect, test, vi } from 'vitest'
import { pauseWatcher, type WatchingApp } from './appWatcher.ts'
import { startWatcherDaemon } from './daemon.ts'

vi.mock('./daemon.ts', () => ({ startWatcherDaemon: vi.fn(() => ({})) }))

test('who asks again while the watcher is still at a take waits for it, too, and meets no other one', async () => {
  let endTake = () => {}
  const take = new Promise<void>((resolve) => {
    endTake = resolve
  })
  const app: WatchingApp = {
    isFreshProfile: true,
    server: { startup: { kind: 'ok' } },
    watcher: { stop: () => {}, wake: () => {}, whenIdle: () => take },
    isQuitting: false,
  }
  // The first pause stops the watcher and sets it to null, so the second has to find the take
  // through the remembered one.
  const refused = pauseWatcher(app)
  const resumed = refused.resume()
  const again = pauseWatcher(app)
  const idle = vi.fn()
  const waited = again.whenIdle.then(idle)
  // Lets settled promises run their callbacks, or the check below would prove nothing.
  await new Promise(setImmediate)
  expect(idle).not.toHaveBeenCalled()

  endTake()
  await Promise.all([resumed, waited])
  expect(startWatcherDaemon).not.toHaveBeenCalled()
  await again.resume()
  expect(startWatcherDaemon).toHaveBeenCalledOnce()
  expect(app.watcher).not.toBeNull()
})
