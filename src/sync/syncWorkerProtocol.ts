import type { ContainerPassRecord, PassProgressState, SyncTrigger } from '../shared/containerSync.ts'
import { isRecord } from '../shared/isRecord.ts'

/** Tells the sync process where the iCloud container lies. Only the signed app may ask macOS for it. */
export const SYNC_WORKER_ICLOUD_ENV = 'PELLUCRANE_ICLOUD_CONTAINER'

/** From the app to the sync process. */
export interface SyncWorkerOrder {
  type: 'run'
  trigger: SyncTrigger
}

/** From the sync process to the app. */
export type SyncWorkerMessage =
  | { type: 'progress'; progress: PassProgressState }
  | { type: 'done'; pass: ContainerPassRecord }
  | { type: 'error'; message: string }

/** The desktop shell may put messages of its own on the same channel. */
export const isSyncWorkerMessage = (value: unknown): value is SyncWorkerMessage =>
  isRecord(value) && ['progress', 'done', 'error'].includes(String(value.type))
