import { logger } from '../src/diagnostics/logger.ts'
import { takeAutomaticSnapshotIfDue } from '../src/profile/snapshots.ts'
import { errorMessage } from '../src/shared/errorMessage.ts'
import type { DesktopApp } from './desktopApp.ts'

const ASK_AGAIN_MS = 60 * 60_000

async function takeSnapshotIfDue() {
  try {
    const snapshot = await takeAutomaticSnapshotIfDue()
    if (snapshot) logger.info('shell.snapshot_taken', { id: snapshot.id })
  } catch (error) {
    logger.warn('shell.snapshot_failed', { error: errorMessage(error) })
  }
}

/** Has the day's snapshot taken for as long as the app is open, which may be weeks. */
export async function takeDailySnapshots(app: Pick<DesktopApp, 'server'>) {
  if (!app.server) return
  // While the profile is being replaced, a snapshot might hold half of each.
  if (!app.server.replacedBy) await takeSnapshotIfDue()
  // Only now: where all has to be copied to a slow drive, one may take hours.
  setTimeout(takeDailySnapshots, ASK_AGAIN_MS, app).unref()
}
