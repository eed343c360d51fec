import type { OpStamp } from '../shared/syncOp.ts'

/** A field that several devices write: the last one wins, but no machine's write replaces a user's. */
export interface LWWRegister<Value> {
  readonly value: Value
  /** Null until some device wrote the field. */
  readonly stamp: OpStamp | null
  /** 1 for a title or words by the user. */
  readonly rank: 0 | 1
}

export interface TagRegister {
  present: boolean
  /** As the device that wrote it last spelled it. */
  displayName: string
  stamp: OpStamp
}

/** As its device sent it. Lines and kinds may be any that device knows, so whoever stores them looks at each. */
export interface MergedTranscript {
  text: string
  segments: unknown[]
  backend: string
  model: string
  status: string
  error: string | null
  isPartial: boolean
  speechKind: string | null
  sampleStartSeconds: number
  sampleSeconds: number
  userEdited: boolean
  transcribedAt: string | null
  originalText: string | null
  originalSegments: unknown[] | null
}

/** What was true of a recording when it was announced. */
interface CreationFacts {
  sourceId: string
  /** Devices may speak of a recording before the one that made it has announced it. */
  hasCreated: boolean
  recordedAt: string | null
  durationSeconds: number | null
  fileSizeBytes: number | null
  deviceUdid: string | null
  /** The device that holds the audio. */
  createdByDeviceId: string | null
  /** How it was recorded, in whatever words that device has for it. */
  capture: unknown
  originalTitle: string | null
}

/** In the order in which the library snapshot holds them. */
export interface RegisterValues {
  title: string | null
  /** Only `user` makes it the user's own; a device may send anything here. */
  titleSource: unknown
  titleProvider: string | null
  titleModel: string | null
  transcript: MergedTranscript | null
  userCategory: string
  suggestedCategory: string | null
  contentStyle: string | null
  analysisConfidence: number | null
  analyzedAt: string | null
  titleSuggestedAt: string | null
  rating: number | null
  note: string
  reviewed: boolean
  /** A `LifecycleState`, or one of a newer build. */
  state: string
  sourceAvailable: boolean
}

export type MergedRegisters = { [Name in keyof RegisterValues]: LWWRegister<RegisterValues[Name]> }

/** One recording as all devices together know it. */
export interface MergedRecording extends CreationFacts, MergedRegisters {
  /** By the tag's name in lower case. */
  tags: Map<string, TagRegister>
}

const unwritten = <Value>(value: Value): LWWRegister<Value> => ({ value, stamp: null, rank: 0 })

/** What a field nobody wrote reads as: the same as in a fresh row of the index. */
const UNWRITTEN: MergedRegisters = {
  title: unwritten(null),
  titleSource: unwritten(null),
  titleProvider: unwritten(null),
  titleModel: unwritten(null),
  transcript: unwritten(null),
  userCategory: unwritten('Uncategorized'),
  suggestedCategory: unwritten(null),
  contentStyle: unwritten(null),
  analysisConfidence: unwritten(null),
  analyzedAt: unwritten(null),
  titleSuggestedAt: unwritten(null),
  rating: unwritten(null),
  note: unwritten(''),
  reviewed: unwritten(false),
  state: unwritten('active'),
  sourceAvailable: unwritten(true),
}

export const newMergedRecording = (sourceId: string): MergedRecording => ({
  sourceId,
  hasCreated: false,
  recordedAt: null,
  durationSeconds: null,
  fileSizeBytes: null,
  deviceUdid: null,
  createdByDeviceId: null,
  capture: null,
  originalTitle: null,
  ...UNWRITTEN,
  tags: new Map(),
})

/** The one test of whether a recording belongs in the library. */
export const isVisibleMerged = ({ hasCreated, state, sourceAvailable }: MergedRecording) =>
  hasCreated && state.value === 'active' && sourceAvailable.value

/** The tags that a recording has, as they were last spelled. */
export const presentTags = ({ tags }: Pick<MergedRecording, 'tags'>) =>
  [...tags]
    .filter(([, { present }]) => present)
    .sort(([a], [b]) => a.localeCompare(b))
    .map(([, { displayName }]) => displayName)
