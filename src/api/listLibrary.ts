import { setImmediate } from 'node:timers/promises'
import { ANALYZER_VERSION } from '../analysis/analyzerVersion.ts'
import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import { clearDeletedNamesBySourceIds, getDeletedNamesBySourceIds } from '../database/deletedNames.ts'
import { listAnalyzedSourceIds, listTitledSourceIds } from '../database/progress.ts'
import { clearRecordingStates, getRecordingStates } from '../database/recordingState.ts'
import { getTitleSuggestionsByIds } from '../database/titleSuggestions.ts'
import { withTransaction } from '../database/transaction.ts'
import { filterRecordingsByDeletedNames } from '../database/visibility.ts'
import { describeRecordings } from '../library/describeRecordings.ts'
import { LIBRARY_LIMIT, withoutOldest } from '../library/library.ts'
import { newestFirst } from '../library/newestFirst.ts'
import type { ApiRecording, RecordingListResponse } from '../shared/apiRecording.ts'
import { displayTitleFor } from '../shared/displayTitle.ts'
import { formatBytes } from '../shared/formatBytes.ts'
import { isUserMadeSourceId } from '../shared/sourceIds.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { totalAudioBytes } from './totalAudioBytes.ts'

/**
 * What doesn't fit is the oldest of what other apps keep too. What the user made here is listed last and exists nowhere
 * else, so it must never be what falls off the end.
 */
function firstPage(recordings: readonly VoiceMemoRecord[], limit: number) {
  if (recordings.length <= limit || limit >= LIBRARY_LIMIT) return recordings
  const others = recordings.filter(({ sourceId }) => !isUserMadeSourceId(sourceId))
  const room = Math.max(0, limit - (recordings.length - others.length))
  const leftOut = new Set(others.sort(newestFirst).slice(room))
  return recordings.filter((recording) => !leftOut.has(recording)).slice(0, limit)
}

interface LibraryList extends Omit<RecordingListResponse, 'recordings'> {
  recordings: Iterable<ApiRecording>
}

/** The recordings that the library shows, and those of them that got a new name outside the app since they were deleted. */
export function visibleRecordings(index: ReadableIndex, records: readonly VoiceMemoRecord[]) {
  const states = getRecordingStates(
    index,
    records.map(({ sourceId }) => sourceId),
  )
  const deleted = [...states.keys()].filter((id) => states.get(id) === 'deleted')
  const titles = getTitleSuggestionsByIds(index, deleted)
  const broughtBack: string[] = []
  const visible = filterRecordingsByDeletedNames(
    records,
    states,
    getDeletedNamesBySourceIds(index, deleted),
    (record) => displayTitleFor(record, titles.get(record.sourceId)),
    broughtBack,
  )
  return { visible, broughtBack, states }
}

/**
 * The first so many of the recordings that the library shows, and how many there would be without any limit. A deleted one
 * that got a new name outside the app since is back, for good. The records are made while they are taken, so the index must
 * stay open.
 */
export function listLibrary(
  index: WritableIndex,
  records: readonly VoiceMemoRecord[],
  limit: number,
  placed = new Set<string>(),
): Omit<LibraryList, 'source'> {
  const { visible, broughtBack } = visibleRecordings(index, records)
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
    recordings: describeRecordings(
      index,
      firstPage(withoutOldest(index, visible, placed), limit),
      new Map(visible.map((record) => [record.sourceId, record])),
    ),
  }
}

/** So many are written before others get their turn: the window opens meanwhile, and its user may be typing. */
const RECORDINGS_AT_ONCE = 50

/**
 * Made recording by recording: a whole library in memory, then all of its text, then the bytes of that would take half
 * as long again.
 */
export async function libraryJson({ recordings, ...facts }: LibraryList) {
  const parts = [Buffer.from(`${JSON.stringify(facts).slice(0, -1)},"recordings":[`)]
  for (const recording of recordings) {
    parts.push(Buffer.from(`${parts.length > 1 ? ',' : ''}${JSON.stringify(recording)}`))
    if (parts.length % RECORDINGS_AT_ONCE === 0) await setImmediate()
  }
  return Buffer.concat([...parts, Buffer.from(']}')])
}
