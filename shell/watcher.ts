import { logger } from '../src/diagnostics/logger.ts'
import { isFirstUseComplete } from '../src/profile/firstUse.ts'
import { startWatcherDaemon } from '../src/watch/daemon.ts'
import { getLaunchAgentStatus } from '../src/watch/launchAgent.ts'
import type { DesktopApp } from './desktopApp.ts'

/** Two watchers would work on the same recordings. A trial launch has its own, which no agent knows of. */
const isLeftToLaunchAgent = ({ isFreshProfile }: DesktopApp) =>
  !isFreshProfile && getLaunchAgentStatus().loaded

/** A library that this build may not use is left alone. Asked each time: a Start over changes the answer. */
const mayWork = ({ server }: DesktopApp) => server?.startup.kind === 'ok'

export function startWatcherAtLaunch(app: DesktopApp) {
  if (isLeftToLaunchAgent(app)) {
    logger.info('shell.watcher_skipped', { reason: 'launch_agent_loaded' })
  } else if (!mayWork(app)) {
    logger.info('shell.watcher_deferred', { reason: 'startup_verdict' })
  } else if (!isFirstUseComplete()) {
    logger.info('shell.watcher_deferred', { reason: 'first_use_incomplete' })
  } else {
    app.watcher = startWatcherDaemon()
    logger.info('shell.watcher_started')
  }
}

export function startWatcherAfterSetup(app: DesktopApp) {
  if (app.watcher || isLeftToLaunchAgent(app) || !mayWork(app)) return
  app.watcher = startWatcherDaemon()
  logger.info('shell.watcher_started', { reason: 'first_use_complete' })
}

/** For work that the watcher must not meet. */
export function pauseWatcher(app: DesktopApp) {
  const paused = app.watcher
  if (!paused) return { whenIdle: Promise.resolve(), resume: () => {} }
  app.watcher = null
  paused.stop()
  const whenIdle = paused.whenIdle()
  return {
    whenIdle,
    async resume() {
      // Two passes would work on the same recordings.
      await whenIdle
      if (!app.watcher && !app.isQuitting && mayWork(app)) app.watcher = startWatcherDaemon()
    },
  }
}
