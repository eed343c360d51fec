/*
 * Asks the server how the sync stands and has it scan the folder. The calls share no state here,
 * and a refusal or an unreachable server rejects with words for the user.
 */
import type { ContainerStatus, SyncProgress } from '#shared/containerSync.ts'
import { accept, request } from './requests.ts'

export const fetchSyncProgress = async () =>
  accept<SyncProgress>(await request('sync/progress'), { failed: 'Failed to read sync progress' })

export const fetchSyncContainer = async () =>
  accept<ContainerStatus>(await request('sync/container'), { failed: 'Failed to read sync status' })

/** Answers once a whole pass over the folder is done. */
export const scanSyncContainer = async () =>
  accept<ContainerStatus>(await request('sync/container/scan', { method: 'POST' }), { failed: 'Sync failed' })
