import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openWorkbenchIndex } from '../src/database/open.ts'
import { setUserVersion } from '../src/database/runMigrations.ts'
import { logger } from '../src/diagnostics/logger.ts'
import { WORKBENCH_INDEX_DB_PATH } from '../src/filesystem/paths.ts'
import { markFirstUseComplete, markFirstUsePending } from '../src/profile/firstUse.ts'
import { startWatcherAtLaunch } from '../src/watch/appWatcher.ts'
import { LAUNCH_AGENT_LABEL } from '../src/watch/launchAgent.ts'
import { startTestServer } from '../test/apiServer.ts'
import { useStandIns } from '../test/standIns.ts'
import { createDesktopApp } from './desktopApp.ts'
import { createHostHooks } from './hostHooks.ts'
import { createFakeHost } from './testing/fakeHost.ts'
import { createAppUpdater } from './updater.ts'

async function launch({ isFresh = false, isNewer = false, isSetUp = true } = {}) {
  if (isFresh) vi.stubEnv('PELLUCRANE_FRESH_PROFILE', '1')
  if (isSetUp) markFirstUseComplete()
  else markFirstUsePending()
  if (isNewer) {
    const index = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
    setUserVersion(index, 99)
    index.close()
  }
  const { host } = createFakeHost('/nowhere')
  const app = createDesktopApp(host)
  app.server = await startTestServer()
  const log = vi.spyOn(logger, 'info')
  onTestFinished(async () => {
    app.isQuitting = true
    const { whenIdle } = hooks.pauseBackgroundWork() ?? {}
    await whenIdle
    vi.restoreAllMocks()
    vi.unstubAllEnvs()
  })
  const hooks = createHostHooks(app, createAppUpdater(host))
  startWatcherAtLaunch(app)
  const said = () =>
    log.mock.calls.flatMap(([event, fields]) =>
      event.startsWith('shell.') ? [event, fields?.reason].join(' ').trim() : [],
    )
  return { app, hooks, said }
}

test.each([
  [{}, ['shell.watcher_started']],
  [{ hasAgent: true, isSetUp: false }, ['shell.watcher_skipped launch_agent_loaded']],
  [{ hasAgent: true, isFresh: true }, ['shell.watcher_started']],
  [{ isNewer: true }, ['shell.watcher_deferred startup_verdict']],
  [{ isSetUp: false }, ['shell.watcher_deferred first_use_incomplete']],
])('a launch with %o: %s', async (situation, words) => {
  const { state } = useStandIns()
  if ('hasAgent' in situation) writeFileSync(join(state, `launchctl.agent.${LAUNCH_AGENT_LABEL}`), '')
  const { app, hooks, said } = await launch(situation)
  expect(said()).toEqual(words)
  const hasStarted = app.watcher !== null
  expect(hasStarted).toBe(words[0] === 'shell.watcher_started')
  markFirstUseComplete()
  hooks.onFirstUseComplete()
  const startsLater = !hasStarted && !('hasAgent' in situation) && !('isNewer' in situation)
  expect(said().slice(1)).toEqual(startsLater ? ['shell.watcher_started first_use_complete'] : [])
})

test('a paused watcher is followed by one other, unless the app quits or may no longer use the library', async () => {
  const { app, hooks } = await launch()
  const first = app.watcher
  const pause = () => hooks.pauseBackgroundWork() ?? { whenIdle: Promise.resolve(), resume() {} }

  const { whenIdle, resume } = pause()
  expect(app.watcher).toBeNull()
  resume()
  resume()
  await whenIdle
  await expect.poll(() => app.watcher).not.toBeNull()
  const second = app.watcher
  await pause().whenIdle
  expect(second).not.toBe(first)

  pause().resume()
  await new Promise(setImmediate)
  expect(app.watcher).toBeNull()

  const last = await launch()
  const paused = last.hooks.pauseBackgroundWork()
  last.app.isQuitting = true
  paused?.resume()
  await paused?.whenIdle
  await new Promise(setImmediate)
  expect(last.app.watcher).toBeNull()
})
