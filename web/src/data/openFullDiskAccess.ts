import { requestLibraryAccess } from './api/startup.ts'
import { FULL_DISK_ACCESS_PANE } from './systemSettingsLinks.ts'

/** Opens the pane of System Settings where the user lets the app read Voice Memos. */
export async function openFullDiskAccess() {
  // macOS lists the app there only once it has tried to read.
  await requestLibraryAccess()
  window.location.assign(FULL_DISK_ACCESS_PANE)
}
