/*
 * Starts the API server and the watcher in one process and ends both on SIGINT or SIGTERM. The
 * `app` object is the state they share: the server's callbacks look at it when they're called, not
 * when they're made.
 */
import { loadProFeaturesIfPro } from '../app/proFeatures.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { installTitleProcessBackend } from '../title/installTitleProcess.ts'
import {
  pauseWatcher,
  startWatcherAfterSetup,
  startWatcherAtLaunch,
  type WatchingApp,
} from '../watch/appWatcher.ts'
import { startApiServer } from './server.ts'

// The server without the desktop shell: `node dist/src/api/main.js`. It runs until it's stopped.
try {
  await loadProFeaturesIfPro()
  installTitleProcessBackend()
  const app: WatchingApp = {
    isFreshProfile: process.env.PELLUCRANE_FRESH_PROFILE === '1',
    server: null,
    watcher: null,
    isQuitting: false,
  }
  const server = await startApiServer(undefined, {
    wakeWatcher: (reason) => app.watcher?.wake(reason),
    pauseBackgroundWork: () => pauseWatcher(app),
    onFirstUseComplete: () => startWatcherAfterSetup(app),
  })
  // Set before the watcher is started, which gets nothing but `app`.
  app.server = server
  startWatcherAtLaunch(app)
  for (const signal of ['SIGINT', 'SIGTERM']) {
    process.once(signal, () => {
      app.watcher?.stop()
      server.close()
      process.exit(0)
    })
  }
} catch (error) {
  console.error(errorMessage(error))
  // Only the code is set, so the process ends by itself once nothing keeps it running.
  process.exitCode = 1
}
