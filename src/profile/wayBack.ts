import { existsSync } from 'node:fs'
import { logger } from '../diagnostics/logger.ts'
import { WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import { shownMessage } from '../filesystem/shownMessage.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { DEFAULT_SNAPSHOTS_DIR, saveSnapshot, snapshotsRoot } from './snapshots.ts'
import { isIndexUnreadable } from './startOver.ts'

export class NoWayBackError extends Error {
  override name = 'NoWayBackError'

  constructor(reason: unknown) {
    super(
      `Nothing was changed, since a copy of your library couldn’t be saved first: ${shownMessage(reason)}`,
    )
  }
}

/**
 * Saves the profile for whoever misses it after a Start over: words that were typed under a voice memo exist nowhere else.
 * Answers the user's folder for snapshots if that has it. Its drive may be away, or full: then it's in the app's own.
 */
export async function saveWayBack() {
  if (!existsSync(WORKBENCH_INDEX_DB_PATH)) return null
  let reason: unknown
  for (const root of new Set([snapshotsRoot(), DEFAULT_SNAPSHOTS_DIR])) {
    const isOwn = root === DEFAULT_SNAPSHOTS_DIR
    try {
      await saveSnapshot({ reason: 'before-start-over', root })
      return isOwn ? null : root
    } catch (error) {
      logger.warn('start_over.snapshot_failed', { folder: root, message: errorMessage(error) })
      reason = error
    }
  }
  // An unreadable library is set aside whole, and mustn't keep its user from a new one.
  if (isIndexUnreadable()) return null
  throw new NoWayBackError(reason)
}
