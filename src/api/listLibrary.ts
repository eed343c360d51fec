import { ANALYZER_VERSION } from '../analysis/analyzerVersion.ts'
import type { WritableIndex } from '../database/access.ts'
import { clearDeletedNamesBySourceIds, getDeletedNamesBySourceIds } from '../database/deletedNames.ts'
import { listAnalyzedSourceIds, listTitledSourceIds } from '../database/progress.ts'
import { clearRecordingStates, getRecordingStates } from '../database/recordingState.ts'
import { getTitleSuggestionsByIds } from '../database/titles.ts'
import { withTransaction } from '../database/transaction.ts'
import { filterRecordingsByDeletedNames } from '../database/visibility.ts'
import type { RecordingListResponse } from '../shared/apiRecording.ts'
import { formatBytes } from '../shared/formatBytes.ts'
import { displayTitleFor } from '../shared/titles.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { describeRecordings } from './describeRecordings.ts'
import { totalAudioBytes } from './totalAudioBytes.ts'

/**
 * The first so many of the recordings that the library shows, and how many there are. A deleted one that got a new name
 * outside the app since is back, for good.
 */
export function listLibrary(
  index: WritableIndex,
  records: readonly VoiceMemoRecord[],
  limit: number,
): Omit<RecordingListResponse, 'source'> {
  const ids = records.map(({ sourceId }) => sourceId)
  const states = getRecordingStates(index, ids)
  const titles = getTitleSuggestionsByIds(index, ids)
  const broughtBack: string[] = []
  const visible = filterRecordingsByDeletedNames(
    records,
    states,
    getDeletedNamesBySourceIds(index, ids),
    (record) => displayTitleFor(record, titles.get(record.sourceId)),
    broughtBack,
  )
  if (broughtBack.length) {
    withTransaction(index, () => {
      clearRecordingStates(index, broughtBack)
      clearDeletedNamesBySourceIds(index, broughtBack)
    })
  }

  const audioBytes = totalAudioBytes(visible)
  return {
    total: visible.length,
    withAudio: visible.filter(({ resolvedBackupPath }) => resolvedBackupPath).length,
    totalAudioBytes: audioBytes,
    totalAudioBytesLabel: formatBytes(audioBytes),
    analyzedCount: listAnalyzedSourceIds(index, ANALYZER_VERSION).size,
    titledCount: listTitledSourceIds(index).size,
    recordings: describeRecordings(index, visible.slice(0, limit), {
      listed: new Map(visible.map((record) => [record.sourceId, record])),
      states,
      titles,
    }),
  }
}
