/*
 * Words the state of the app's updates in two ways: a line for every state, and a message after a
 * check that may be null. Both read the same status and change nothing.
 */
import type { UpdateStatus } from '#shared/updateStatus.ts'

const OFF_IN_TEST_BUILDS = 'Updates are off in test builds.'

/** How the app's updates stand. */
export function updateStatusLine(status: UpdateStatus) {
  const { availableVersion, downloadPercent, error } = status
  switch (status.state) {
    case 'idle':
      return 'Not checked yet'
    case 'checking':
      return 'Checking for updates…'
    case 'downloading':
      // Compared with null rather than tested for truth, so a download that has just begun shows
      // '0%'.
      return `Downloading update…${downloadPercent === null ? '' : ` ${downloadPercent}%`}`
    case 'ready':
      return `Update ${availableVersion ? `${availableVersion} ` : ''}ready — restart to install`
    case 'up-to-date':
      return 'You’re up to date'
    case 'error':
      // Without a reason, the colon is left out as well.
      return `Update check failed${error ? `: ${error}` : ''}`
    case 'unavailable':
      return status.unavailableBecause === 'test-build'
        ? OFF_IN_TEST_BUILDS
        : 'Auto-update is available in the desktop app'
  }
}

/** What there is to say to whoever has just looked for an update. */
export function checkedUpdateMessage({ state, availableVersion, unavailableBecause }: UpdateStatus) {
  switch (state) {
    case 'up-to-date':
      return 'You’re up to date.'
    case 'ready':
      return availableVersion
        ? `Update ${availableVersion} is ready to install.`
        : 'An update is ready to install.'
    case 'downloading':
      return 'Downloading update in the background…'
    case 'unavailable':
      return unavailableBecause === 'test-build'
        ? OFF_IN_TEST_BUILDS
        : 'Auto-update is available in the packaged desktop app.'
    // Idle, checking and error end here. For an error, the status line already gives the reason.
    default:
      return null
  }
}
