import { setTimeout } from 'node:timers/promises'
import { logger } from '../src/diagnostics/logger.ts'
import { discardFolder } from '../src/filesystem/tempFolder.ts'
import { isFirstUseComplete } from '../src/profile/firstUse.ts'
import { shareTempDir } from '../src/share/shareTempDir.ts'
import { errorMessage } from '../src/shared/errorMessage.ts'
import { noteSetupQuit } from '../src/telemetry/setupFunnel.ts'
import { unloadLocalTitleModel } from '../src/title/askTitleModel.ts'
import type { DesktopApp } from './desktopApp.ts'
import { drainWithTimeout } from './drainWithTimeout.ts'
import type { ShellWindow } from './host/shellHost.ts'

/**
 * From the first request to quit until the app is gone, whatever still runs. The two limits below are part of it, one after
 * the other, and the title model gets what they leave.
 */
export const QUIT_DRAIN_MS = 5000
/** A busy page still has words to send. One that doesn't answer keeps the app no longer than this. */
const LEAVE_MS = 3500
/** How long the server may take to write down what the page sent when it was left. */
const LAST_CHANGES_MS = 1000

/** What the browser asks a page that's left. One that holds edits for a server that it has lost says no. */
const MAY_LEAVE = `window.dispatchEvent(new Event('beforeunload', { cancelable: true }))`
const ASK_AGAIN_MS = 100

/** Nobody is asked about edits that are saved a moment later: the page finds its server again within a second. */
async function closeWhenSaved(window: ShellWindow) {
  const closed = new Promise<void>((resolve) => window.onClosed(resolve))
  while ((await window.run(MAY_LEAVE).catch(() => true)) === false) await setTimeout(ASK_AGAIN_MS)
  window.close()
  await closed
}

/** The page sends what is typed and sung as it's left, so it goes first, and then the server that takes it in. */
async function leavePage({ window, server }: DesktopApp) {
  if (window && !window.isGone) await drainWithTimeout(() => closeWhenSaved(window), LEAVE_MS)
  await server?.changesSettled(LAST_CHANGES_MS)
}

/** Stops all that this process does but the title model, which can't stop at once. */
export function shutdown(app: DesktopApp) {
  // Neither is waited for: what doesn't arrive goes at the next start.
  app.server?.reportUsage()
  if (!isFirstUseComplete()) noteSetupQuit()
  app.updater?.stop()
  app.updater = null
  clearInterval(app.iCloudRetry)
  app.watcher?.stop()
  app.watcher = null
  app.syncRunner?.stop?.()
  app.syncRunner = null
  app.server?.close()
  app.server = null
  discardFolder(shareTempDir())
}

/** Every way to quit ends here. */
export function quitInOrder(app: DesktopApp) {
  let isShutDown = false
  let isHurried = false

  async function quit() {
    const startedAt = performance.now()
    await leavePage(app)
    shutdown(app)
    isShutDown = true
    if (isHurried) return
    // A process that ends while the model writes would be told as a crash.
    const timeLeft = QUIT_DRAIN_MS - (performance.now() - startedAt)
    const outcome = await drainWithTimeout(unloadLocalTitleModel, timeLeft)
    if (outcome !== 'drained') logger.warn('shell.title_model_drain_incomplete', { outcome })
  }

  app.host.onQuitRequest((hold) => {
    // Asked again, the app quits without waiting for a title, but not before the shutdown makes safe what was typed.
    if (isShutDown) return
    hold()
    isHurried = app.isQuitting
    if (app.isQuitting) return
    app.isQuitting = true
    quit()
      .catch((error) => logger.warn('shell.quit_failed', { message: errorMessage(error) }))
      .finally(() => app.host.exit(app.exitCode))
  })
}
