import { resolveSuggestedTitle, type TitleSuggestionRow } from './displayTitle.ts'
import type { CaptureBlock, LifecycleState, OutboxOp } from './syncOp.ts'
import { isCategoryTag, isMinedTag } from './tags.ts'
import type { TranscriptRow } from './transcript.ts'

export interface CreationFacts {
  recordedAt: string | null
  durationSeconds: number | null
  fileSizeBytes: number | null
  deviceUdid: string | null
  capture?: CaptureBlock | null | undefined
  title?: string | null | undefined
}

export const recordingCreatedOp = (
  sourceId: string,
  { recordedAt, durationSeconds, fileSizeBytes, deviceUdid, capture, title }: CreationFacts,
): OutboxOp<'recording.created'> => ({
  sourceId,
  type: 'recording.created',
  payload: {
    recordedAt,
    durationSeconds,
    fileSizeBytes,
    deviceUdid,
    capture: capture ?? null,
    ...(typeof title === 'string' && { title }),
  },
})

export interface TitleProvenance {
  title: string | null
  titleSource: 'user' | 'local'
  titleProvider?: string | null | undefined
  titleModel?: string | null | undefined
  suggestedAt?: string | null | undefined
}

export const titleSetOp = (
  sourceId: string,
  { title, titleSource, titleProvider, titleModel, suggestedAt }: TitleProvenance,
): OutboxOp<'title.set'> => ({
  sourceId,
  type: 'title.set',
  payload: {
    title,
    titleSource,
    titleProvider: titleProvider ?? null,
    titleModel: titleModel ?? null,
    suggestedAt: suggestedAt ?? null,
  },
})

type StoredTitle = Pick<
  TitleSuggestionRow,
  'status' | 'suggestedTitle' | 'userEdited' | 'llmProvider' | 'llmModel' | 'suggestedAt'
>

/** The op that tells a stored title; none for a row without a usable one. No model gets the credit for a typed title. */
export function titleOps(sourceId: string, row: StoredTitle | null | undefined): OutboxOp<'title.set'>[] {
  const title = resolveSuggestedTitle(row)
  if (!row || title === null) return []
  const { suggestedAt } = row
  return [
    row.userEdited
      ? titleSetOp(sourceId, { title, titleSource: 'user', suggestedAt })
      : titleSetOp(sourceId, {
          title,
          titleSource: 'local',
          titleProvider: row.llmProvider,
          titleModel: row.llmModel,
          suggestedAt,
        }),
  ]
}

/** A machine title never outranks one the user typed earlier, so this goes before the one that replaces it. */
export const titleRevertOp = (sourceId: string): OutboxOp<'title.revert'> => ({
  sourceId,
  type: 'title.revert',
  payload: {},
})

/** The back end of the user's empty words, with which they cleared others. Whoever reads a recording's words finds none. */
export const CLEARED_TRANSCRIPT_BACKEND = 'user-cleared'

/** Only finished words travel: not a failure, not a sample, not silence, unless the user wanted it. */
export const isPublishableTranscript = ({
  status,
  isPartial,
  text,
  transcribeBackend,
}: Pick<TranscriptRow, 'status' | 'isPartial' | 'text' | 'transcribeBackend'>) =>
  status === 'ready' && !isPartial && (text !== '' || transcribeBackend === CLEARED_TRANSCRIPT_BACKEND)

/** Styles, chords and the words the user replaced stay on this Mac. */
export const transcriptSetOp = (sourceId: string, row: TranscriptRow): OutboxOp<'transcript.set'> => ({
  sourceId,
  type: 'transcript.set',
  payload: {
    text: row.text,
    segments: row.segments.map(({ t, text }) => ({ t, text })),
    transcribeBackend: row.transcribeBackend,
    transcribeModel: row.transcribeModel,
    transcriptStatus: row.status,
    transcriptError: row.error,
    isPartial: row.isPartial,
    speechKind: row.speechKind,
    sampleStartSeconds: row.sampleStartSeconds,
    sampleSeconds: row.sampleSeconds,
    userEdited: row.userEdited,
    transcribedAt: row.transcribedAt,
  },
})

/** Machine words never outrank the user's, so this goes before those that replace them, or alone when they're taken back. */
export const transcriptRevertOp = (sourceId: string): OutboxOp<'transcript.revert'> => ({
  sourceId,
  type: 'transcript.revert',
  payload: {},
})

export const tagAddOp = (sourceId: string, tag: string): OutboxOp<'tag.add'> => ({
  sourceId,
  type: 'tag.add',
  payload: { tag },
})

export const tagRemoveOp = (sourceId: string, tag: string): OutboxOp<'tag.remove'> => ({
  sourceId,
  type: 'tag.remove',
  payload: { tag },
})

export const noteSetOp = (sourceId: string, note: string): OutboxOp<'note.set'> => ({
  sourceId,
  type: 'note.set',
  payload: { note },
})

export const reviewedSetOp = (sourceId: string, reviewed: boolean): OutboxOp<'reviewed.set'> => ({
  sourceId,
  type: 'reviewed.set',
  payload: { reviewed },
})

export const stateSetOp = (sourceId: string, state: LifecycleState): OutboxOp<'state.set'> => ({
  sourceId,
  type: 'state.set',
  payload: { state },
})

/** Goes before the `state.set` of a recording that comes back from deletion, which alone would be ignored. */
export const stateResurrectOp = (sourceId: string): OutboxOp<'state.resurrect'> => ({
  sourceId,
  type: 'state.resurrect',
  payload: {},
})

export interface SharedLabels {
  tags: readonly string[]
  reviewed: boolean
  note: string
}

/** Every device derives category tags itself, and mining is this Mac's own business. */
const travellingTags = (tags: readonly string[]) =>
  new Map(
    tags.filter((tag) => !isCategoryTag(tag) && !isMinedTag(tag)).map((tag) => [tag.toLowerCase(), tag]),
  )

export function labelChangeOps(
  sourceId: string,
  { before, after }: { before: SharedLabels; after: SharedLabels },
): OutboxOp<'tag.add' | 'tag.remove' | 'note.set' | 'reviewed.set'>[] {
  const had = travellingTags(before.tags)
  const has = travellingTags(after.tags)
  return [
    ...[...has].filter(([key]) => !had.has(key)).map(([, tag]) => tagAddOp(sourceId, tag)),
    ...[...had].filter(([key]) => !has.has(key)).map(([, tag]) => tagRemoveOp(sourceId, tag)),
    ...(before.note === after.note ? [] : [noteSetOp(sourceId, after.note)]),
    ...(before.reviewed === after.reviewed ? [] : [reviewedSetOp(sourceId, after.reviewed)]),
  ]
}
