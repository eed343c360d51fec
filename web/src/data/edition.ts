import { type Edition, isEdition } from '#shared/edition.ts'
import { readStored, writeStored } from '../lib/storage.ts'
import type { TriageLabels } from './triage.ts'

/**
 * The window's words in each edition. While the edition isn't known yet it's null, which reads as the music edition: a
 * songwriter's window never changes as it loads.
 */
type KnownEdition = Edition | null

const isWork = (edition: KnownEdition) => edition === 'work'

export const mainViewLabel = (edition: KnownEdition) => (isWork(edition) ? 'Memos' : 'Trelles')

/** Is this edition about lyrics? Help entries about them show only then. */
export const showsLyricsView = (edition: KnownEdition) => !isWork(edition)
export const showsChords = (edition: KnownEdition) => !isWork(edition)
export const showsTuner = (edition: KnownEdition) => !isWork(edition)
export const showsRepeat = (edition: KnownEdition) => !isWork(edition)
export const showsRedditShare = (edition: KnownEdition) => !isWork(edition)

export type WordsView = 'text' | 'chords'

/** A Mac that once showed chords must not land in them where none are offered. */
export const wordsViewForEdition = (view: WordsView, edition: KnownEdition): WordsView =>
  showsChords(edition) ? view : 'text'

export const WORK_TRIAGE_NAMES: TriageLabels = { keepers: 'Keep', hold: 'Hold' }

export const triageNameDefaults = (edition: KnownEdition, musicNames: TriageLabels) =>
  isWork(edition) ? WORK_TRIAGE_NAMES : musicNames

const WORK_BUCKET_LABELS = new Map([
  ['keep', WORK_TRIAGE_NAMES.keepers],
  ['maybe', WORK_TRIAGE_NAMES.hold],
])

export const notebookBucketLabel = (bucket: string, label: string, edition: KnownEdition) =>
  (isWork(edition) && WORK_BUCKET_LABELS.get(bucket)) || label

/** What the notebook calls a recording on hold. */
export const heldLabel = (edition: KnownEdition) => (isWork(edition) ? WORK_TRIAGE_NAMES.hold : 'Held')

const MUSIC_TAKE_NAMES = {
  take: 'Take',
  takes: 'takes',
  takesTitle: 'Takes',
  newTakes: 'New Takes',
  record: 'Record a Take',
  recordingElsewhere: 'Recording a take of another track',
}
const WORK_TAKE_NAMES: typeof MUSIC_TAKE_NAMES = {
  take: 'Extended note',
  takes: 'extended notes',
  takesTitle: 'Extended notes',
  newTakes: 'New extended notes',
  record: 'Record more',
  recordingElsewhere: 'Recording more of another track',
}

export const takeNames = (edition: KnownEdition) => (isWork(edition) ? WORK_TAKE_NAMES : MUSIC_TAKE_NAMES)

export const takeLabel = (takeNumber: number, edition: KnownEdition) =>
  `${takeNames(edition).take} ${takeNumber}`

export function takeNoun(count: number, edition: KnownEdition) {
  const { take, takes } = takeNames(edition)
  return count === 1 ? take.toLowerCase() : takes
}

export const takeCountLabel = (count: number, edition: KnownEdition) => `${count} ${takeNoun(count, edition)}`

export const takeCountTitle = (count: number, edition: KnownEdition) =>
  `${takeCountLabel(count, edition)} ${isWork(edition) ? 'on this memo' : 'of this track'}`

const FILTERS_HELP_ID = 'notebook-filters/backlog-keepers-held-and-trash'

/** Help entries that the work edition words differently, by the entry each stands in for. */
const WORK_HELP_TWINS = new Map([
  [FILTERS_HELP_ID, 'notebook-filters/backlog-keep-hold-and-trash'],
  ['notebook-track/record-a-take', 'notebook-track/record-more'],
  ['notebook-track/new-takes', 'notebook-track/new-extended-notes'],
  ['notebook-track/take-tabs', 'notebook-track/extended-note-tabs'],
  ['notebook-track/transcribing', 'notebook-track/transcribing-pro'],
  ['settings-top-bar/recording-pill', 'settings-top-bar/recording-pill-pro'],
])

export const workHelpTwins = () => [...WORK_HELP_TWINS]

export const helpIdFor = (id: string, edition: KnownEdition) =>
  (isWork(edition) && WORK_HELP_TWINS.get(id)) || id

export const notebookFiltersHelpId = (edition: KnownEdition) => helpIdFor(FILTERS_HELP_ID, edition)

const EDITION_KEY = 'pellucrane.edition'

/** The edition of the last start, so that a work Mac doesn't flash the music words while it loads. */
export function readStoredEdition(): KnownEdition {
  const stored = readStored(EDITION_KEY)
  return isEdition(stored) ? stored : null
}

export const storeEdition = (edition: Edition) => writeStored(EDITION_KEY, edition)
