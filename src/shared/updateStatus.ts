/**
 * Describes how far the app's own updating has come, as one flat record. Version, progress, error
 * and check time are null when there is nothing to tell, and the helper below fills them so for an
 * unavailable updater.
 */
export interface UpdateStatus {
  state: 'idle' | 'checking' | 'downloading' | 'up-to-date' | 'ready' | 'error' | 'unavailable'
  /** Only while unavailable. */
  unavailableBecause?: 'not-packaged' | 'test-build'
  currentVersion: string
  availableVersion: string | null
  /** 0 to 100. */
  downloadPercent: number | null
  error: string | null
  checkedAt: string | null
}

/** For an app that can't update itself. */
export const unavailableUpdateStatus = (
  currentVersion: string,
  unavailableBecause: 'not-packaged' | 'test-build' = 'not-packaged',
): UpdateStatus => ({
  state: 'unavailable',
  unavailableBecause,
  currentVersion,
  availableVersion: null,
  downloadPercent: null,
  error: null,
  checkedAt: null,
})
