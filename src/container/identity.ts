import { createHash, randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { currentProduct } from '../app/product.ts'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { isMac } from '../runtime/hostPlatform.ts'
import { askCommand } from '../runtime/runChild.ts'
import { isRecord } from '../shared/isRecord.ts'

/** Beside the index and not in the cache: everything this Mac ever published is signed with the id in it. */
export const SYNC_IDENTITY_PATH = join(WORKBENCH_HOME, 'sync-identity.json')

export interface SyncIdentity {
  syncDeviceId: string
  createdAt: string
  /** The id that follows from the Mac where the file was made or last compared, by which a copy of it on another one is told. */
  derivedSyncDeviceId?: string
}

const PREFIX = 'mac:'

function askHardwareId() {
  const facts = askCommand('ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice'], { timeoutMs: 3000 })
  return facts?.match(/"IOPlatformUUID"\s*=\s*"([0-9a-f-]{36})"/i)?.[1]?.toUpperCase() ?? null
}

/** A Mac that was too busy to answer is asked once more: as another device it would lose hold of what it has published. */
export const readHardwareId = () => (isMac() ? (askHardwareId() ?? askHardwareId()) : null)

/**
 * A Mac whose home folder was wiped is still the same device to the phone, so its id follows from the hardware.
 * The digest keeps the hardware's own id out of the shared folder.
 */
export function derivedSyncDeviceId(hardwareId: string) {
  const digest = createHash('sha256').update(`quorbelint-mave:${hardwareId}`).digest('hex')
  const part = (from: number, to: number) => digest.slice(from, to)
  return `${PREFIX}${part(0, 8)}-${part(8, 12)}-4${part(13, 16)}-8${part(17, 20)}-${part(20, 32)}`
}

/** Both products may share one folder, where they are two devices. The music app's id is older than that. */
export function productSyncDeviceId(hardwareId: string) {
  const { id } = currentProduct()
  return derivedSyncDeviceId(id === 'music' ? hardwareId : `${hardwareId}:${id}`)
}

const isSyncDeviceId = (id: unknown): id is string =>
  typeof id === 'string' && id.startsWith(PREFIX) && id !== PREFIX

export function storeSyncIdentity(identity: SyncIdentity) {
  replaceJsonFile(SYNC_IDENTITY_PATH, identity)
  return identity
}

/** A stored id stands: under another one, this Mac's own log would be a stranger's. Only a sync pass gives it another. */
export function loadSyncIdentity(): SyncIdentity {
  const stored = readJsonFile(SYNC_IDENTITY_PATH)
  const now = new Date().toISOString()
  if (isRecord(stored) && isSyncDeviceId(stored.syncDeviceId)) {
    const { syncDeviceId, createdAt, derivedSyncDeviceId: derived } = stored
    return {
      syncDeviceId,
      createdAt: typeof createdAt === 'string' ? createdAt : now,
      ...(isSyncDeviceId(derived) && { derivedSyncDeviceId: derived }),
    }
  }
  const hardwareId = readHardwareId()
  if (hardwareId === null)
    return storeSyncIdentity({ syncDeviceId: `${PREFIX}${randomUUID()}`, createdAt: now })
  const derived = productSyncDeviceId(hardwareId)
  return storeSyncIdentity({ syncDeviceId: derived, createdAt: now, derivedSyncDeviceId: derived })
}

/** What this Mac is called among the devices that share the container. */
export const syncDeviceId = () => loadSyncIdentity().syncDeviceId
