import type { MergedRecording } from '../container/mergedRecording.ts'
import { writtenValues } from '../container/writtenValues.ts'
import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import { getAnalysesByIds, upsertAnalysis } from '../database/analyses.ts'
import { clearDeletedNamesBySourceIds, upsertDeletedNames } from '../database/deletedNames.ts'
import {
  DEFAULT_RECORDING_LABELS,
  getLabelTimesByIds,
  getRecordingLabelsByIds,
  setRecordingLabels,
} from '../database/labels.ts'
import { withoutOutboxEmission } from '../database/outbox.ts'
import { type OwesOp, readOwedOps } from '../database/owedOps.ts'
import { clearRecordingState, getRecordingStates, setRecordingState } from '../database/recordingState.ts'
import { keepText, listSavedTexts, saveText } from '../database/savedTexts.ts'
import { clearSyncedTranscript, upsertSyncedTranscript } from '../database/syncedTranscripts.ts'
import {
  clearTitleSuggestion,
  getTitleSuggestion,
  getTitleSuggestionsByIds,
  type SyncedWriteResult,
  upsertSyncedTitleSuggestion,
} from '../database/titleSuggestions.ts'
import { readThenWrite } from '../database/transaction.ts'
import { getShownTranscriptsByIds, getTranscript } from '../database/transcripts.ts'
import { nameTombstoneFor } from '../database/visibility.ts'
import type { IngestCounts } from '../shared/containerSync.ts'
import { displayTitleFor } from '../shared/displayTitle.ts'
import { tombstonesApplyTo } from '../shared/sourceIds.ts'
import type { LifecycleState, SyncOp } from '../shared/syncOp.ts'
import { isTranscriptTrusted } from '../transcription/transcriptQuality.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { isNews, labelsToStore } from './labelsToStore.ts'
import { type MergedRows, mergedToRows, segmentsOf } from './mergedToRows.ts'
import { mayBeUnseen, unreadEdits } from './unseenWords.ts'
import {
  areWordsWithdrawn,
  type Evidence,
  isTitleWithdrawn,
  readLogs,
  titleVerdict,
  type Verdict,
  wordsVerdict,
} from './verdicts.ts'

export interface IngestResult extends IngestCounts {
  /** The ids of recordings of which the user's own title or words stayed. */
  preservedLocalEdits: string[]
  /** The ids of recordings of which a title or words stayed that a machine made here later than elsewhere. */
  preservedNewerLocal: string[]
  /** Titles made from words that nobody sang or said. */
  withheldUntrustedTitles: string[]
  /** This Mac's recordings that another device deleted. */
  tombstonedMacRecords: string[]
  /** The ids of edits elsewhere whose words have yet to show here, if not as an original text. */
  unreadEdits: string[]
}

export interface IngestOptions {
  selfDeviceId: string | null
  /** All that the devices told, of which the merged recordings are the outcome. */
  ops: readonly SyncOp[]
  /** The outcome of the last pass; empty when there was none. */
  before: ReadonlyMap<string, MergedRecording>
  /** Whether an earlier pass has brought an edit of words for the user to see, by its op's id. */
  isRead?: (id: string) => boolean
  /** What the devices agree on replaces the user's own edits, too. */
  force?: boolean
  /** The deleted ones as their sources list them. */
  localRecords?: ReadonlyMap<string, VoiceMemoRecord>
}

const LIFECYCLE_STATES: readonly LifecycleState[] = ['active', 'trashed', 'deleted']

const readStored = (index: ReadableIndex, ids: readonly string[]) => ({
  labels: getRecordingLabelsByIds(index, ids),
  labelTimes: getLabelTimesByIds(index, ids),
  transcripts: getShownTranscriptsByIds(index, ids, { withCleared: true }),
  titles: getTitleSuggestionsByIds(index, ids),
  analyses: getAnalysesByIds(index, ids),
  states: getRecordingStates(index, ids),
  owes: readOwedOps(index),
})

interface Ingest extends Required<Pick<IngestOptions, 'isRead' | 'force' | 'localRecords'>> {
  index: WritableIndex
  stored: ReturnType<typeof readStored>
  result: IngestResult
}

/** The state to store; null when no device set one, or this Mac has set another since. */
function agreedState({ sourceId, state }: MergedRecording, owes: OwesOp): LifecycleState | null {
  if (!state.stamp || owes(sourceId, 'state.set', 'state.resurrect')) return null
  return LIFECYCLE_STATES.find((known) => known === state.value) ?? null
}

function takeInLabels({ index, stored, result }: Ingest, evidence: Evidence, rows: MergedRows) {
  const { sourceId } = evidence.merged
  const known = stored.labels.get(sourceId) ?? DEFAULT_RECORDING_LABELS
  const patch = labelsToStore(evidence, rows.labels, known, stored.labelTimes.get(sourceId))
  if (patch) setRecordingLabels(index, [patch])
  result.labelsWritten++
}

/** What is the same here isn't written again: its chords and the times of its words exist nowhere else. */
const insist = (verdict: Verdict): Verdict => (verdict === 'same' ? verdict : 'replace')

/** Words that the user cleared are as much their edit as any. */
function settle(
  verdict: Verdict,
  stored: { userEdited: boolean } | undefined,
  write: (options: { force: boolean }) => SyncedWriteResult,
): SyncedWriteResult {
  if (verdict === 'same') return 'written'
  if (verdict !== 'keep') return write({ force: verdict === 'replace' })
  return (stored?.userEdited ?? true) ? 'skipped-local-edit' : 'skipped-newer-local'
}

function note(
  result: IngestResult,
  counter: 'transcriptsWritten' | 'titlesWritten',
  outcome: SyncedWriteResult,
  sourceId: string,
) {
  if (outcome === 'written') result[counter]++
  else if (outcome === 'skipped-local-edit') result.preservedLocalEdits.push(sourceId)
  else result.preservedNewerLocal.push(sourceId)
}

function takeInWords(
  { index, stored, force, result }: Ingest,
  evidence: Evidence,
  { transcript }: MergedRows,
) {
  const { merged, logs, selfDeviceId } = evidence
  const { sourceId } = merged
  const known = stored.transcripts.get(sourceId)
  const keepUnseen = (next: string) => {
    if (known && mayBeUnseen(known.text, next, logs.opsOf(sourceId), selfDeviceId)) keepText(index, known)
  }
  if (!transcript) {
    if (!known || !areWordsWithdrawn(known, evidence)) return
    keepUnseen('')
    clearSyncedTranscript(index, sourceId)
    return
  }
  const isOwn = merged.transcript.stamp?.deviceId === selfDeviceId
  // Its title was made of words that this Mac told and has no more: the user cleared them, also if no pass ended in between.
  const areCleared = !known && isOwn && typeof stored.titles.get(sourceId)?.transcript === 'string'
  const own = areCleared ? 'keep' : wordsVerdict(known, transcript, evidence)
  const verdict = force ? insist(own) : own
  const outcome = settle(verdict, known, (options) => upsertSyncedTranscript(index, transcript, options))
  note(result, 'transcriptsWritten', outcome, sourceId)
  const isOwnEdit = isOwn && transcript.userEdited
  if (outcome === 'written' && verdict !== 'same' && !isOwnEdit) keepUnseen(transcript.text)
}

/** Words from elsewhere that give way to those of this Mac before anybody has seen them here. */
function keepUnread({ index, isRead, result }: Ingest, { merged, owes, logs, selfDeviceId }: Evidence) {
  const { sourceId } = merged
  const owesEdit = owes(sourceId, 'transcript.set', 'transcript.revert')
  const unread = unreadEdits(logs.opsOf(sourceId), isRead, { selfDeviceId, owesEdit })
  if (!unread.length) return
  const shown = getTranscript(index, sourceId)?.text
  const saved = listSavedTexts(index, sourceId)
  for (const { op, givesWay } of unread) {
    const { text = '', segments = [] } = writtenValues(op).transcript ?? {}
    if (text === shown) continue
    result.unreadEdits.push(op.id)
    if (givesWay && !saved.some((copy) => copy.text === text))
      saveText(index, sourceId, text, segmentsOf(text, segments))
  }
}

function takeInTitle(ingest: Ingest, evidence: Evidence, { title, transcript }: MergedRows) {
  const { index, stored, force, result } = ingest
  const { merged, owes } = evidence
  const { sourceId } = merged
  // A deleted recording that got another name would come back.
  const isDeleted = stored.states.get(sourceId) === 'deleted'
  if (isDeleted && (agreedState(merged, owes) ?? 'deleted') === 'deleted') return
  const known = stored.titles.get(sourceId)
  if (!title) {
    if (known && isTitleWithdrawn(known, evidence)) clearTitleSuggestion(index, sourceId)
    return
  }
  if (!title.userEdited && !isTranscriptTrusted(transcript?.speechKind ?? null)) {
    result.withheldUntrustedTitles.push(sourceId)
    return
  }
  const own = titleVerdict(known, title, evidence)
  const verdict = force ? insist(own) : own
  const outcome = settle(verdict, known, (options) => upsertSyncedTitleSuggestion(index, title, options))
  note(result, 'titlesWritten', outcome, sourceId)
}

/** Another device's analysis lands once: this Mac may have listened to the recording itself since. */
function takeInAnalysis(
  { index, stored, result }: Ingest,
  { merged, before }: Evidence,
  { analysis }: MergedRows,
) {
  if (!analysis) return
  result.analysesWritten++
  const isKnown = stored.analyses.has(merged.sourceId) && !isNews(merged.contentStyle, before?.contentStyle)
  if (!isKnown) upsertAnalysis(index, analysis)
}

/** Should the recording come back under the same name, it stays hidden, as after a deletion made here. */
function buryName({ index, localRecords, result }: Ingest, sourceId: string) {
  const listed = localRecords.get(sourceId)
  const tombstone =
    listed && nameTombstoneFor(listed, displayTitleFor(listed, getTitleSuggestion(index, sourceId)))
  if (!tombstone) return
  upsertDeletedNames(index, [tombstone])
  result.tombstonedMacRecords.push(sourceId)
}

function takeInState(ingest: Ingest, { merged, owes }: Evidence) {
  const { index, stored, result } = ingest
  const { sourceId } = merged
  const state = agreedState(merged, owes)
  if (!state) return
  result.statesWritten++
  if (state === (stored.states.get(sourceId) ?? 'active')) return
  if (state === 'active') {
    clearRecordingState(index, sourceId)
    clearDeletedNamesBySourceIds(index, [sourceId])
  } else setRecordingState(index, sourceId, state)
  if (state === 'deleted') buryName(ingest, sourceId)
}

/** This Mac's recordings that another device has deleted since the last pass. */
export function listNewDeletions(index: ReadableIndex, merged: Iterable<MergedRecording>) {
  const owes = readOwedOps(index)
  const deleted = Array.from(merged)
    .filter((record) => record.hasCreated && agreedState(record, owes) === 'deleted')
    .map(({ sourceId }) => sourceId)
    .filter(tombstonesApplyTo)
  const states = getRecordingStates(index, deleted)
  return deleted.filter((id) => states.get(id) !== 'deleted')
}

/**
 * Stores what all devices together know of the recordings, as far as it's news. Nothing that was changed here and has yet to be
 * published gives way, and nothing is sent back to the others.
 */
export function ingestMergedRecordings(
  index: WritableIndex,
  merged: Iterable<MergedRecording>,
  { selfDeviceId, ops, before, isRead = () => true, force = false, localRecords = new Map() }: IngestOptions,
): IngestResult {
  const records = Array.from(merged).filter(({ hasCreated }) => hasCreated)
  const result: IngestResult = {
    examined: records.length,
    transcriptsWritten: 0,
    titlesWritten: 0,
    labelsWritten: 0,
    analysesWritten: 0,
    statesWritten: 0,
    preservedLocalEdits: [],
    preservedNewerLocal: [],
    withheldUntrustedTitles: [],
    tombstonedMacRecords: [],
    unreadEdits: [],
  }
  const logs = readLogs(ops)
  const news = records.map((merged) => ({ merged, rows: mergedToRows(merged) }))
  const ids = records.map(({ sourceId }) => sourceId)
  const takeInAll = (stored: Ingest['stored']) => {
    const { owes } = stored
    const ingest: Ingest = { index, stored, result, isRead, force, localRecords }
    for (const { merged, rows } of news) {
      const last = before.get(merged.sourceId)
      // Ops that came before their `recording.created` were left out then, so they are all news now.
      const evidence = { merged, before: last?.hasCreated ? last : undefined, owes, logs, selfDeviceId }
      takeInLabels(ingest, evidence, rows)
      takeInWords(ingest, evidence, rows)
      keepUnread(ingest, evidence)
      takeInTitle(ingest, evidence, rows)
      takeInAnalysis(ingest, evidence, rows)
      takeInState(ingest, evidence)
    }
  }
  withoutOutboxEmission(() => readThenWrite(index, () => readStored(index, ids), takeInAll))
  return result
}
