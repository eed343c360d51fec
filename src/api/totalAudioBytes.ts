import type { VoiceMemoRecord } from '../voice-memos/types.ts'

/** What the recordings whose audio is on this Mac take up. */
export const totalAudioBytes = (records: readonly VoiceMemoRecord[]) =>
  records.reduce((sum, record) => sum + (record.resolvedBackupPath ? (record.fileSizeBytes ?? 0) : 0), 0)
