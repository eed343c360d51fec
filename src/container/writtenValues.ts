/*
 * Translates the loosely typed payload of a sync op into the typed values it sets on a recording.
 * writtenValues covers the plain fields, writtenTag the tags and creationFacts what is known from
 * a recording's creation. Nothing here throws on a bad value: it falls back to a default, and the
 * result depends on the op alone, not on what the recording held before.
 */
import { finiteNumber } from '../shared/finiteNumber.ts'
import type { SyncOp } from '../shared/syncOp.ts'
import { textOr } from '../shared/textOr.ts'
import type { MergedTranscript, RegisterValues } from './mergedRecording.ts'

/**
 * `??` replaces only a missing number, so a 0 isn't turned into null.
 */
const numberOrNull = (value: unknown) => finiteNumber(value) ?? null

/**
 * An op carries the whole transcript: a part it leaves out gets its default here and isn't kept
 * from an earlier one. Without `originalSegments` the field is null, while missing `segments`
 * become an empty list.
 */
const transcriptFrom = (payload: SyncOp['payload']): MergedTranscript => ({
  text: textOr(payload.text, ''),
  segments: Array.isArray(payload.segments) ? payload.segments : [],
  backend: textOr(payload.transcribeBackend, ''),
  model: textOr(payload.transcribeModel, ''),
  status: textOr(payload.transcriptStatus, 'ready'),
  error: textOr(payload.transcriptError, null),
  isPartial: payload.isPartial === true,
  speechKind: textOr(payload.speechKind, null),
  sampleStartSeconds: finiteNumber(payload.sampleStartSeconds) ?? 0,
  sampleSeconds: finiteNumber(payload.sampleSeconds) ?? 0,
  userEdited: payload.userEdited === true,
  transcribedAt: textOr(payload.transcribedAt, null),
  originalText: textOr(payload.originalText, null),
  originalSegments: Array.isArray(payload.originalSegments) ? payload.originalSegments : null,
})

/** What an op writes into a recording's fields; a value that is missing or of a strange kind clears its field. */
export function writtenValues({ type, payload }: SyncOp): Partial<RegisterValues> {
  // Only the keys returned count as written. A key that is present with null clears its field; one
  // that is absent says nothing about it.
  switch (type) {
    case 'title.set':
      return {
        title: textOr(payload.title, null),
        titleSource: payload.titleSource ?? null,
        titleProvider: textOr(payload.titleProvider, null),
        titleModel: textOr(payload.titleModel, null),
        titleSuggestedAt: textOr(payload.suggestedAt, null),
      }
    case 'transcript.set':
      return { transcript: transcriptFrom(payload) }
    case 'category.set':
      return { userCategory: textOr(payload.category, 'Uncategorized') }
    case 'analysis.set':
      return {
        suggestedCategory: textOr(payload.suggestedCategory, null),
        contentStyle: textOr(payload.contentStyle, null),
        analysisConfidence: numberOrNull(payload.confidence),
        analyzedAt: textOr(payload.analyzedAt, null),
      }
    case 'rating.set':
      return { rating: numberOrNull(payload.rating) }
    case 'note.set':
      return { note: textOr(payload.note, '') }
    case 'reviewed.set':
      return { reviewed: payload.reviewed === true }
    case 'state.set':
      return { state: textOr(payload.state, 'active') }
    case 'state.resurrect':
      return { state: 'active' }
    // Here a missing value counts as true, unlike `reviewed`, which needs an explicit true.
    case 'source.set':
      return { sourceAvailable: payload.available !== false }
    // Tag ops end up here too, as writtenTag handles them.
    default:
      return {}
  }
}

/** The tag that an op puts on or takes off. */
export function writtenTag({ type, payload }: SyncOp) {
  // An op of another type and a tag op without a usable name both come out as the empty name, and
  // so as null.
  const displayName = type === 'tag.add' || type === 'tag.remove' ? textOr(payload.tag, '') : ''
  return displayName ? { present: type === 'tag.add', displayName } : null
}

/**
 * Doesn't look at the op's type, so the caller has to pick the op that created the recording.
 */
export const creationFacts = ({ deviceId, payload }: SyncOp) => ({
  hasCreated: true,
  recordedAt: textOr(payload.recordedAt, null),
  durationSeconds: numberOrNull(payload.durationSeconds),
  fileSizeBytes: numberOrNull(payload.fileSizeBytes),
  deviceUdid: textOr(payload.deviceUdid, null),
  createdByDeviceId: deviceId,
  capture: payload.capture ?? null,
  originalTitle: textOr(payload.title, null),
})
