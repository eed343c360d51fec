import type { RunningApiServer } from '../api/server.ts'
import { logger } from '../diagnostics/logger.ts'
import { isFirstUseComplete } from '../profile/firstUse.ts'
import { startWatcherDaemon, type WatcherHandle } from './daemon.ts'
import { getLaunchAgentStatus } from './launchAgent.ts'

/** The process that serves the window and, beside it, watches the library. */
export interface WatchingApp {
  /** A trial launch as somebody who has never used the app. */
  readonly isFreshProfile: boolean
  server: Pick<RunningApiServer, 'startup'> | null
  /** None while setup runs, and where launchd runs one. */
  watcher: WatcherHandle | null
  isQuitting: boolean
}

/** Two watchers would work on the same recordings. A trial launch has its own, which no agent knows of. */
const isLeftToLaunchAgent = ({ isFreshProfile }: WatchingApp) =>
  !isFreshProfile && getLaunchAgentStatus().loaded

/** A library that this build may not use is left alone. Asked each time: a Start over changes the answer. */
const mayWork = ({ server }: WatchingApp) => server?.startup.kind === 'ok'

export function startWatcherAtLaunch(app: WatchingApp) {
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

export function startWatcherAfterSetup(app: WatchingApp) {
  if (app.watcher || isLeftToLaunchAgent(app) || !mayWork(app)) return
  app.watcher = startWatcherDaemon()
  logger.info('shell.watcher_started', { reason: 'first_use_complete' })
}

/** The watcher that was stopped last. It may be at a take for minutes, and whoever was refused for that asks again. */
let stopped: { whenIdle: Promise<void>; pauses: number } | null = null

/** For work that the watcher must not meet. */
export function pauseWatcher(app: WatchingApp) {
  if (app.watcher) {
    app.watcher.stop()
    stopped = { whenIdle: app.watcher.whenIdle(), pauses: 0 }
    app.watcher = null
  }
  const paused = stopped
  if (!paused) return { whenIdle: Promise.resolve(), resume: () => {} }
  paused.pauses++
  return {
    whenIdle: paused.whenIdle,
    async resume() {
      paused.pauses--
      // Two passes would work on the same recordings.
      await paused.whenIdle
      if (paused.pauses > 0 || paused !== stopped) return
      stopped = null
      if (!app.watcher && !app.isQuitting && mayWork(app)) app.watcher = startWatcherDaemon()
    },
  }
}
