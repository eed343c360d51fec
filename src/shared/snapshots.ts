/** `daily` ones are saved while the app is open, the last two so that going back or starting over can be undone. */
export type SnapshotReason = 'manual' | 'daily' | 'before-restore' | 'before-start-over'

/** A copy of the profile that can be gone back to. */
export interface SnapshotSummary {
  id: string
  createdAt: string
  /** Only automatic ones are ever removed by the app. */
  kind: 'manual' | 'automatic'
  reason: SnapshotReason
  appVersion: string
  /** The Mac that it was saved on, as far as that could be told. */
  macId?: string
  schemaVersion: number
  /** Of all it holds. On the disk it takes far less, since sound that didn't change is kept once. */
  bytes: number
  /** False when a newer version saved it. */
  restorable: boolean
  /** The library's index was damaged by then. Going back brings no titles, words and tags, but all of the rest. */
  isIndexDamaged?: true
}

export interface SnapshotList {
  folder: string
  defaultFolder: string
  /** The user chose it, and it isn't there: its drive may be somewhere else just now, with all snapshots. */
  isFolderMissing?: true
  /** The newest first. */
  snapshots: SnapshotSummary[]
}

export interface RestoreResult {
  restored: SnapshotSummary
  /** What the profile was until then. */
  before: SnapshotSummary
}
