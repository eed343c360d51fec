import { loadProFeaturesIfPro } from '../app/proFeatures.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { installTitleProcessBackend } from '../title/installTitleProcess.ts'
import { startWatcherDaemon, type WatcherHandle } from '../watch/daemon.ts'
import { startApiServer } from './server.ts'

// The server without the desktop shell: `node dist/src/api/main.js`. It runs until it's stopped.
try {
  await loadProFeaturesIfPro()
  installTitleProcessBackend()
  let watcher: WatcherHandle | null = null
  const server = await startApiServer(undefined, { wakeWatcher: (reason) => watcher?.wake(reason) })
  // Only a library that this build may use is worked on.
  if (server.startup.kind === 'ok') watcher = startWatcherDaemon()
  for (const signal of ['SIGINT', 'SIGTERM']) {
    process.once(signal, () => {
      watcher?.stop()
      server.close()
      process.exit(0)
    })
  }
} catch (error) {
  console.error(errorMessage(error))
  process.exitCode = 1
}
