/** One recording as its source lists it. */
export interface VoiceMemoRecord {
  sourceId: string
  /** The source that listed it ("mac-synced-store", "takes" …), never a device of the phone sync. */
  deviceId: string
  title: string | null
  recordedAt: string | null
  durationSeconds: number | null
  originalRelativePath: string | null
  /** Absolute path of the audio found while listing. */
  resolvedBackupPath: string | null
  fileSizeBytes: number | null
  /** The source's own flag, not whether the user deleted it here. */
  deleted: boolean | null
  rawMetadata: Record<string, unknown>
}

export interface SourceInspection {
  ok: boolean
  backupPath: string | null
  hasManifestDb: boolean
  hasManifestPlist: false
  hasStatusPlist: false
  hasInfoPlist: false
  isEncrypted: false
  voiceMemoDomainFound: boolean
  voiceMemoRecordCount: number | null
  notes: string[]
}

/** Where recordings come from. Sources only read: whatever they list stays as it lies. */
export interface VoiceMemoSource {
  inspect(): Promise<SourceInspection>
  listRecordings(options?: { limit?: number }): Promise<VoiceMemoRecord[]>
  /** A playable file, or null. */
  resolveAudio(record: VoiceMemoRecord): Promise<string | null>
}

/** What a source without a database of its own has to say. */
export const folderInspection = (
  root: string | null,
  found: Pick<SourceInspection, 'ok' | 'voiceMemoRecordCount' | 'notes'> & { backupPath?: null },
): SourceInspection => ({
  backupPath: root,
  hasManifestDb: false,
  hasManifestPlist: false,
  hasStatusPlist: false,
  hasInfoPlist: false,
  isEncrypted: false,
  voiceMemoDomainFound: found.ok,
  ...found,
})
