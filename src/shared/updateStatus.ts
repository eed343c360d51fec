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
