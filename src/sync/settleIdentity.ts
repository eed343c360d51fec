import { rmSync } from 'node:fs'
import {
  derivedSyncDeviceId,
  loadSyncIdentity,
  productSyncDeviceId,
  readHardwareId,
  storeSyncIdentity,
} from '../container/identity.ts'
import { forgetWhatWasTold } from '../database/outbox.ts'
import type { WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { LOG_END_PATH, rememberLogEnd } from './ownLog.ts'
import { lastCopiedSeq } from './rememberedOps.ts'

/**
 * Makes a Mac that was set up from another one's copy a device of its own. Both may be in use, and by one id each would take the
 * other's songs and words for what it had told itself. Call it before anything is told or read under the stored id.
 */
export function settleIdentity(withIndex: WithIndex) {
  const hardwareId = readHardwareId()
  if (hardwareId === null) return
  const identity = loadSyncIdentity()
  const derived = productSyncDeviceId(hardwareId)
  // Earlier versions noted none, and gave both products the music app's.
  const before = identity.derivedSyncDeviceId ?? derivedSyncDeviceId(hardwareId)
  if (before === derived) {
    if (!identity.derivedSyncDeviceId) storeSyncIdentity({ ...identity, derivedSyncDeviceId: derived })
    return
  }
  withIndex(forgetWhatWasTold)
  // The new log would go on with the old one's numbers …
  rmSync(LOG_END_PATH, { force: true })
  // … and one that this Mac began before the copy came would use its own again, while iCloud has yet to show it.
  rememberLogEnd(lastCopiedSeq(derived))
  // Last, so that a pass which is cut off before leaves all of this to the next.
  storeSyncIdentity({
    syncDeviceId: derived,
    createdAt: new Date().toISOString(),
    derivedSyncDeviceId: derived,
  })
  logger.info('sync.new_identity', { before: identity.syncDeviceId, now: derived })
}
