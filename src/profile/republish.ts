import { syncDeviceId } from '../container/identity.ts'
import { type LWWRegister, type MergedRecording, presentTags } from '../container/merged.ts'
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
import { formatSyncTimestamp, type OutboxOp } from '../shared/syncOp.ts'
import type { TranscriptRow } from '../shared/transcript.ts'
import { isNews } from '../sync/labelsToStore.ts'

/** What all devices together know of each recording, by its id. */
export type ContainerView = ReadonlyMap<string, MergedRecording>

/** Nobody can tell which texts a deleted recording will have once it's back: what was written to it meanwhile counts then. */
const withoutTexts = ({ title, transcript, ...record }: MergedRecording): MergedRecording => ({
  ...record,
  title: { ...title, value: null },
  transcript: { ...transcript, value: null },
})

function restoredTitleOps(
  { sourceId, title }: MergedRecording,
  row: TitleSuggestionRow | undefined,
  saved: ContainerView,
  now: Date,
): OutboxOp[] {
  const [set] = titleOps(sourceId, row && { ...row, suggestedAt: now.toISOString() })
  if (!set) return isTypedSince(title, saved.get(sourceId)?.title) ? [titleRevertOp(sourceId)] : []
  if (set.payload.title === title.value) return []
  return title.rank === 1 && !row?.userEdited ? [titleRevertOp(sourceId), set] : [set]
}

/** The user's title or words, which the snapshot doesn't have. What a machine wrote may come back: it would only do so again. */
const isTypedSince = (known: LWWRegister<unknown>, then: LWWRegister<unknown> | undefined) =>
  known.rank === 1 && isNews(known, then)

/** The phone may have other words of the user's for a recording of its own: those typed here were never told. */
const isOnlyHere = ({ sourceId, userEdited, text }: TranscriptRow, saved: ContainerView) =>
  isPhoneId(sourceId) && userEdited && saved.get(sourceId)?.transcript.value?.text !== text

function restoredWordsOps(
  { sourceId, transcript }: MergedRecording,
  row: TranscriptRow | undefined,
  saved: ContainerView,
): OutboxOp[] {
  if (!row || !isPublishableTranscript(row)) {
    return isTypedSince(transcript, saved.get(sourceId)?.transcript) ? [transcriptRevertOp(sourceId)] : []
  }
  if (isOnlyHere(row, saved)) return []
  const known = transcript.value
  if (known?.text === row.text && known.userEdited === row.userEdited) return []
  const set = transcriptSetOp(sourceId, row)
  return transcript.rank === 1 && !row.userEdited ? [transcriptRevertOp(sourceId), set] : [set]
}

/**
 * What the other devices must be told so that a restored index holds: else the next pass would bring back all that was
 * changed since. Only what differs is told. `saved` is what the devices knew when the snapshot was saved.
 */
export function restoredOps(
  index: ReadableIndex,
  view: ContainerView,
  saved: ContainerView,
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
    !saved.has(sourceId) &&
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
      ...labelChangeOps(sourceId, {
        before: { tags: presentTags(record), note: note.value, reviewed: reviewed.value },
        after,
      }),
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

/** Queues them for the next pass, and answers how many there are. */
export const republishRestored = (withIndex: WithIndex, view: ContainerView, saved: ContainerView) =>
  withIndex((index) =>
    withTransaction(index, () => {
      const ops = restoredOps(index, view, saved)
      for (const op of ops) enqueueOutboxOps(index, [op], takesBackUntil(op, view))
      return ops.length
    }),
  )
