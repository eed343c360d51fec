/** A copy of the profile that can be gone back to. */
export interface SnapshotSummary {
  id: string
}

/** The day's copy. Null when none was made, which is always so until profiles can be copied. */
export async function takeAutomaticSnapshotIfDue(): Promise<SnapshotSummary | null> {
  return null
}
