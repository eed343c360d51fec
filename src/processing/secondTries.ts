import { statSync } from 'node:fs'
import type { Failure } from '../database/progress.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'

/**
 * What the system and the tools say when there's no room, a folder can't be read or is gone for a while, a tool is missing
 * as while the app is updated, or a model is missing, broken or has crashed. A whisper without room leaves an empty file.
 */
const NOT_THE_RECORDINGS_FAULT = new RegExp(
  [
    'No space left on device',
    'the transcript is an empty file',
    'Permission denied',
    'Operation not permitted',
    'Input/output error',
    'No such file or directory',
    'Audio not found',
    'ENOENT',
    'not found at',
    'is not downloaded yet',
    'failed to initialize whisper context',
    'The title process',
  ].join('|'),
  'i',
)

/** A file that a download has put in place bears the date of the original, but not in this. */
function changedAt(path: string) {
  try {
    return statSync(path).ctimeMs
  } catch {
    return 0
  }
}

/**
 * The failed recordings that may well come out right now: their own fault it never was, or iCloud has brought the rest of
 * the file since. In the order of the failures.
 */
export function selectSecondTries(library: readonly VoiceMemoRecord[], failures: readonly Failure[]) {
  const paths = new Map(library.map(({ sourceId, resolvedBackupPath }) => [sourceId, resolvedBackupPath]))
  return failures.flatMap(({ sourceId, error, failedAt }) => {
    const path = paths.get(sourceId)
    if (!path) return []
    return NOT_THE_RECORDINGS_FAULT.test(error) || changedAt(path) > Date.parse(failedAt) ? [sourceId] : []
  })
}
