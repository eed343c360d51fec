import { syncDeviceId } from '../container/identity.ts'
import { type LWWRegister, type MergedRecording, presentTags } from '../container/mergedRecording.ts'
import type { ReadableIndex } from '../database/access.ts'
import { DEFAULT_RECORDING_LABELS, getRecordingLabelsByIds } from '../database/labels.ts'
import { enqueueOutboxOps } from '../database/outbox.ts'
import { getRecordingStates, stateChangeOps } from '../database/recordingState.ts'
import { getTitleSuggestionsByIds } from '../database/titleSuggestions.ts'
import { withTransaction } from '../database/transaction.ts'
import { getTranscriptsByIds } from '../database/transcripts.ts'
import type { WithIndex } from '../database/withIndex.ts'
import type { TitleSuggestionRow } from '../shared/displayTitle.ts'
import {
  isPublishableTranscript,
  labelChangeOps,
  titleOps,
  titleRevertOp,
  transcriptRevertOp,
  transcriptSetOp,
} from '../shared/opBuilders.ts'
import { isPhoneId } from '../shared/sourceIds.ts'
import { formatSyncTimestamp, type OutboxOp, stampLessOrEqual } from '../shared/syncOp.ts'
import type { TranscriptRow } from '../shared/transcript.ts'
import { isNews } from '../sync/labelsToStore.ts'
import { mergedToRows } from '../sync/mergedToRows.ts'

/** What all devices together know of each recording, by its id. */
type ContainerView = ReadonlyMap<string, MergedRecording>

/** When a snapshot was saved, and what the devices knew then. */
export interface SavedKnowledge {
  savedAt: Date
  known: ContainerView
}

/** Nobody can tell which texts a deleted recording will have once it's back: what was written to it meanwhile counts then. */
const withoutTexts = ({ title, transcript, ...record }: MergedRecording): MergedRecording => ({
  ...record,
  title: { ...title, value: null },
  transcript: { ...transcript, value: null },
})

/**
 * The user's title or words, which the snapshot doesn't have. What a machine wrote may come back: it would only do so again. So
 * may what is older than a snapshot that knows nothing of the recording: it was saved after a Start over.
 */
function isTypedSince(
  { sourceId, ...record }: MergedRecording,
  field: 'title' | 'transcript',
  { savedAt, known }: SavedKnowledge,
) {
  const [now, then] = [record[field], known.get(sourceId)?.[field]]
  if (now.rank !== 1 || !now.stamp) return false
  return then ? isNews(now, then) : now.stamp.timestampMs > savedAt.getTime()
}

function restoredTitleOps(
  record: MergedRecording,
  row: TitleSuggestionRow | undefined,
  saved: SavedKnowledge,
  now: Date,
): OutboxOp[] {
  const { sourceId, title } = record
  const [set] = titleOps(sourceId, row && { ...row, suggestedAt: now.toISOString() })
  if (!set) return isTypedSince(record, 'title', saved) ? [titleRevertOp(sourceId)] : []
  if (set.payload.title === title.value) return []
  return title.rank === 1 && !row?.userEdited ? [titleRevertOp(sourceId), set] : [set]
}

/** The phone may have other words of the user's for a recording of its own: those typed here were never told. */
const isOnlyHere = ({ sourceId, userEdited, text }: TranscriptRow, then: MergedRecording | undefined) =>
  isPhoneId(sourceId) && userEdited && then?.transcript.value?.text !== text

const isFromElsewhereSince = ({ stamp }: LWWRegister<unknown>, then: LWWRegister<unknown> | undefined) =>
  stamp !== null && stamp.deviceId !== syncDeviceId() && !(then?.stamp && stampLessOrEqual(stamp, then.stamp))

function restoredWordsOps(
  record: MergedRecording,
  stored: TranscriptRow | undefined,
  saved: SavedKnowledge,
): OutboxOp[] {
  const { sourceId, transcript } = record
  const then = saved.known.get(sourceId)
  const haveOthers = stored !== undefined && isOnlyHere(stored, then)
  if (haveOthers && isFromElsewhereSince(transcript, then?.transcript)) return []
  // The devices get back what they had themselves, should an earlier restore have taken it away.
  const row = haveOthers ? then && mergedToRows(then).transcript : stored
  if (!row || !isPublishableTranscript(row)) {
    return isTypedSince(record, 'transcript', saved) ? [transcriptRevertOp(sourceId)] : []
  }
  const known = transcript.value
  if (known?.text === row.text && known.userEdited === row.userEdited) return []
  const set = transcriptSetOp(sourceId, row)
  return transcript.rank === 1 && !row.userEdited ? [transcriptRevertOp(sourceId), set] : [set]
}

/**
 * What the other devices must be told so that a restored index holds: else the next pass would bring back all that was
 * changed since. Only what differs is told.
 */
export function restoredOps(
  index: ReadableIndex,
  view: ContainerView,
  saved: SavedKnowledge,
  now = new Date(),
): OutboxOp[] {
  const records = [...view.values()].filter(({ hasCreated }) => hasCreated)
  const ids = records.map(({ sourceId }) => sourceId)
  const titles = getTitleSuggestionsByIds(index, ids)
  const transcripts = getTranscriptsByIds(index, ids)
  const labels = getRecordingLabelsByIds(index, ids)
  const states = getRecordingStates(index, ids)
  /** Made on another device since. Nothing is restored there, and its notes and tags may be nowhere but in its log. */
  const isNewThere = ({ sourceId, createdByDeviceId }: MergedRecording) =>
    !saved.known.has(sourceId) &&
    ![titles, transcripts, labels, states].some((rows) => rows.has(sourceId)) &&
    createdByDeviceId !== syncDeviceId()
  return records.flatMap((record) => {
    if (isNewThere(record)) return []
    const { sourceId, state, note, reviewed } = record
    const restoredState = states.get(sourceId) ?? 'active'
    const after = labels.get(sourceId) ?? DEFAULT_RECORDING_LABELS
    const isBack = state.value === 'deleted' && restoredState !== 'deleted'
    const known = isBack ? withoutTexts(record) : record
    return [
      ...restoredTitleOps(known, titles.get(sourceId), saved, now),
      ...restoredWordsOps(known, transcripts.get(sourceId), saved),
      ...stateChangeOps(sourceId, state.value, restoredState),
      // Told of a deleted one, they would show only once it's back.
      ...(restoredState === 'deleted'
        ? []
        : labelChangeOps(sourceId, {
            before: { tags: presentTags(record), note: note.value, reviewed: reviewed.value },
            after,
          })),
      // A note that was written meanwhile is in no snapshot, so it gives way only to a restored one.
      ...(isBack ? labelChangeOps(sourceId, { before: DEFAULT_RECORDING_LABELS, after }) : []),
    ]
  })
}

/** Nothing is taken back that the user wrote elsewhere since, and that no sync pass has brought here yet. */
function takesBackUntil({ sourceId, type }: OutboxOp, view: ContainerView) {
  const record = view.get(sourceId)
  const known = { 'title.revert': record?.title, 'transcript.revert': record?.transcript }[type as string]
  return known?.stamp ? formatSyncTimestamp(new Date(known.stamp.timestampMs + 1)) : null
}

/** Queues what a restore changed for the next sync pass, and answers how many ops that are. */
export const republishRestored = (withIndex: WithIndex, view: ContainerView, saved: SavedKnowledge) =>
  withIndex((index) =>
    withTransaction(index, () => {
      const ops = restoredOps(index, view, saved)
      for (const op of ops) enqueueOutboxOps(index, [op], takesBackUntil(op, view))
      return ops.length
    }),
  )
