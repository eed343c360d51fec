import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { canMakeRoom } from '../database/indexFiles.ts'
import { CURRENT_SCHEMA_VERSION } from '../database/migrations.ts'
import { logger } from '../diagnostics/logger.ts'
import { WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import type { RestoreResult } from '../shared/snapshots.ts'
import { prepareProfile } from './prepareProfile.ts'
import { dropNextProfile, lockRestore, replaceProfile } from './replaceProfile.ts'
import { readManifest, SnapshotTooNewError, summarize } from './snapshotManifest.ts'
import { saveSnapshot, snapshotsRoot } from './snapshots.ts'

const IN_USE_WAIT_MS = 5000
const LOOK_AGAIN_MS = 50

export class ProfileInUseError extends Error {
  override name = 'ProfileInUseError'

  constructor() {
    super('Wait for the work on the library to finish, then restore.')
  }
}

/** What still has the index open would write into the old one, unseen. */
async function untilIndexIsFree(waitMs: number) {
  const deadline = performance.now() + waitMs
  while (!canMakeRoom(WORKBENCH_INDEX_DB_PATH)) {
    if (performance.now() >= deadline) throw new ProfileInUseError()
    await setTimeout(LOOK_AGAIN_MS)
  }
}

/** What the snapshot holds, unless only a newer version could restore it. */
export function findRestorable(id: string, root = snapshotsRoot()) {
  const manifest = readManifest(root, id)
  if (manifest.schemaVersion > CURRENT_SCHEMA_VERSION) throw new SnapshotTooNewError(manifest.schemaVersion)
  return manifest
}

/**
 * Makes the profile what it was when the snapshot was saved, and answers the snapshot that undoes this. Nothing is
 * replaced before everything is ready; a failure until then leaves the profile as it is. Nothing else may change it
 * meanwhile.
 */
export async function restoreSnapshot(
  id: string,
  { root = snapshotsRoot(), now = new Date(), waitMs = IN_USE_WAIT_MS } = {},
): Promise<RestoreResult> {
  const manifest = findRestorable(id, root)
  const restored = summarize(manifest)
  const unlock = lockRestore()
  if (!unlock) throw new ProfileInUseError()
  try {
    await untilIndexIsFree(waitMs)
    const before = await saveSnapshot({ reason: 'before-restore', root, now })
    const republished = await prepareProfile(join(root, id), manifest)
    await untilIndexIsFree(waitMs)
    replaceProfile({ id, before: before.id })
    logger.info('snapshot.restored', { id, before: before.id, republished })
    return { restored, before }
  } catch (error) {
    dropNextProfile()
    throw error
  } finally {
    unlock()
  }
}
