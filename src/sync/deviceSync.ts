import { existsSync } from 'node:fs'
import { readSettings } from '../settings/settings.ts'

export interface DeviceSyncResult {
  skipped: boolean
  /** Why the poll ended early. */
  reason?: 'device_sync_disabled' | 'no_import_folder'
  downloaded: number
  acked: number
  failed: number
  paths: string[]
}

const skippedFor = (reason: DeviceSyncResult['reason'] & string): DeviceSyncResult => ({
  skipped: true,
  reason,
  downloaded: 0,
  acked: 0,
  failed: 0,
  paths: [],
})

/** Fetches the recordings that the phone sent over the internet into the import folder. */
export async function pollDeviceSync(): Promise<DeviceSyncResult> {
  const { deviceSyncEnabled, importFolderPath } = readSettings()
  if (!deviceSyncEnabled) return skippedFor('device_sync_disabled')
  const folder = importFolderPath?.trim()
  if (!folder || !existsSync(folder)) return skippedFor('no_import_folder')
  throw new Error("Pellucrane can't fetch recordings from the phone yet.")
}
