import { existsSync, type Stats, statSync } from 'node:fs'
import { join } from 'node:path'
import type { VoiceMemoRecord } from '../../voice-memos/types.ts'

function statsOf(path: string) {
  try {
    return statSync(path)
  } catch {
    return null
  }
}

/** Only where nothing better is known: these dates change when a library is restored or copied. */
export const fileDate = ({ birthtimeMs, birthtime, mtime }: Stats) =>
  (birthtimeMs > 0 ? birthtime : mtime).toISOString()

/** An audio file that the app made, with what was noted beside it; null when it can't be looked at. */
export function ownAudioRecord(
  folder: string,
  name: string,
  facts: Pick<
    VoiceMemoRecord,
    'sourceId' | 'deviceId' | 'title' | 'recordedAt' | 'durationSeconds' | 'rawMetadata'
  >,
): VoiceMemoRecord | null {
  const path = join(folder, name)
  const stats = statsOf(path)
  if (!stats) return null
  return {
    ...facts,
    recordedAt: facts.recordedAt ?? fileDate(stats),
    originalRelativePath: name,
    resolvedBackupPath: path,
    fileSizeBytes: stats.size,
    deleted: false,
  }
}

export const firstExisting = (paths: readonly (string | null)[]) =>
  paths.find((path) => path !== null && existsSync(path)) ?? null
