import type { ContentStyle } from '#shared/contentStyles.ts'
import type { SongGroup } from '#shared/songGroup.ts'
import type { SIDEBAR_FILTER_LABELS, SORT_LABELS } from '../data/labels.ts'
import type { DisplayTitle } from '../data/titleFields.ts'
import { trackKey } from '../data/trackKey.ts'
import type { TriageState } from '../data/triage.ts'
import type { Category, RecordingClassification, StructuralRole, UiRecording } from '../data/types.ts'
import type { DialogAnchor } from '../lib/placeAbove.ts'
import { readStored } from '../lib/storage.ts'
import { withChanges } from './withChanges.ts'

export type SidebarFilter = keyof typeof SIDEBAR_FILTER_LABELS
export type LibrarySort = keyof typeof SORT_LABELS
export type LibraryLayout = 'rows' | 'cards'
export type ViewMode = 'studio' | 'settings'

/** In local time; without a month it means the whole year. */
export type DateFilter = Readonly<{ year: number; month: number | null }>

type Anchored = { anchor?: DialogAnchor | undefined }

/** The one question that waits for the user's yes or no. */
export type PendingConfirmation = Readonly<
  | ({ kind: 'trash_one'; id: string; title: string } & Anchored)
  | ({ kind: 'trash_many'; ids: readonly string[] } & Anchored)
  | { kind: 'delete_tag'; tag: string; label: string; songCount: number }
  | { kind: 'trash_file'; id: string; title: string }
  | ({ kind: 'delete_permanent'; ids: readonly string[] } & Anchored)
>

/** The open popover that gives tags to these recordings, or takes some away. */
export type TagRequest = Readonly<{ kind: 'add' | 'remove'; ids: readonly string[] } & Anchored>

/** The clip being chosen. Seconds count from the start of the audio here and in the playback, not of its trimmed part. */
export type SnippetSelection = Readonly<{ id: string; startSeconds: number; endSeconds: number }>

export type PlaybackState = Readonly<{
  recordingId: string | null
  playing: boolean
  positionSeconds: number
  speed: number
}>

/** What a list of the server brings. */
type LoadedLibrary = Readonly<{
  recordings: readonly UiRecording[]
  sourceLabel: string | null
  withAudioCount: number
  totalAudioBytes: number
  totalAudioBytesLabel: string
  analyzedCount: number
  /** Of a very large library the oldest, as long as the user did nothing with them, aren't sent. */
  notListedCount: number
}>

export type LibraryState = LoadedLibrary &
  Readonly<{
    loadStatus: 'idle' | 'loading' | 'ready' | 'error'
    loadError: string | null
    sidebarFilter: SidebarFilter
    tagFilter: string | null
    /** Removed here, while the server's list may still show them. */
    removedIds: readonly string[]
    groupFilter: string | null
    triageFilter: TriageState | null
    songGroups: readonly SongGroup[]
    categoryFilter: Category | 'all'
    contentStyleFilter: ContentStyle | 'all'
    dateFilter: DateFilter | null
    search: string
    sort: LibrarySort
    /** What the bulk actions work on, in the order of choosing. */
    selectedIds: readonly string[]
    /** The open recording; it need not be selected. */
    activeRecordingId: string | null
    detailPanelVisible: boolean
    viewMode: ViewMode
    libraryLayout: LibraryLayout
    playback: PlaybackState
    confirmation: PendingConfirmation | null
    tagRequest: TagRequest | null
    titleEditingId: string | null
    snippetSelection: SnippetSelection | null
    manageTagsHint: boolean
    autoAdvanceOnReviewed: boolean
    studioPanel: string
  }>

type Nothing = Record<never, never>
type One = { id: string }
type Many = { ids: readonly string[] }
type PhoneSync = One & { status: string; error?: string | null | undefined }

/** Every action with its fields. */
interface ActionFields {
  LOAD_START: Nothing
  LOAD_SUCCESS: LoadedLibrary
  LOAD_ERROR: { message: string }
  /** While words are being edited, they are left alone. */
  MERGE_RECORDINGS: LoadedLibrary & { editedWordsId?: string | null }

  SET_SIDEBAR_FILTER: { filter: SidebarFilter }
  SET_TAG_FILTER: { tag: string | null }
  SET_GROUP_FILTER: { groupId: string | null }
  SET_TRIAGE_FILTER: { triage: TriageState | null }
  SET_RATING_FILTER: { rating: TriageState | null }
  SET_DATE_FILTER: { dateFilter: DateFilter | null }
  SET_CATEGORY_FILTER: { category: Category | 'all' }
  SET_CONTENT_STYLE_FILTER: { contentStyle: ContentStyle | 'all' }
  SET_SEARCH: { search: string }
  SET_SORT: { sort: LibrarySort }

  SET_SONG_GROUPS: { groups: readonly SongGroup[] }
  UPSERT_SONG_GROUP: { group: SongGroup }
  CONFIRM_SONG_GROUP: One
  REMOVE_SONG_GROUP: One
  RENAME_SONG_GROUP: One & { name: string }

  SELECT_RECORDING: One
  CLEAR_ACTIVE: Nothing
  SELECT_ONLY: One
  TOGGLE_CHECKBOX: One
  SELECT_ALL_VISIBLE: Many
  CLEAR_SELECTION: Nothing
  /** `fromId` is the row the screen treats as open while none is chosen. */
  SELECT_RELATIVE: { visibleIds: readonly string[]; direction: 1 | -1; fromId?: string }

  SET_DETAIL_VISIBLE: { visible: boolean }
  TOGGLE_DETAIL: Nothing
  SET_VIEW_MODE: { mode: ViewMode }
  SET_STUDIO_PANEL: { panel: string }
  SET_LIBRARY_LAYOUT: { layout: LibraryLayout }
  SHOW_MANAGE_TAGS: Nothing
  DISMISS_MANAGE_TAGS: Nothing
  SET_AUTO_ADVANCE: { enabled: boolean }

  START_TITLE_EDIT: One
  END_TITLE_EDIT: Nothing
  /** An undo names the title that it takes back: one that was typed elsewhere since stands. */
  RENAME: One & { title: string; takesBack?: string }
  /** Takes back a rename of what no user had named. */
  WITHDRAW_TITLE: One & { title: string; before: DisplayTitle }
  /** `request` is the same for all that were asked for at once. */
  APPLY_TITLE_SUGGESTION: One & { title: string | null; request?: symbol | undefined }
  SET_PHONE_SYNC_STATUS: PhoneSync
  SET_PHONE_SYNC_STATUSES: { jobs: readonly PhoneSync[] }

  BEGIN_SNIPPET_SELECT: SnippetSelection
  SET_SNIPPET_RANGE: SnippetSelection
  END_SNIPPET_SELECT: Nothing

  SET_CATEGORY: One & { category: Category }
  BULK_SET_CATEGORY: { category: Category }
  SET_CONTENT_STYLE: One & { contentStyle: ContentStyle }
  SET_ROLE: One & { role: StructuralRole }

  ADD_TAG: One & { tag: string }
  REMOVE_TAG: One & { tag: string }
  RENAME_TAG: { from: string; to: string }
  REQUEST_DELETE_TAG: { tag: string; label: string }
  BULK_ADD_TAG: Many & { tag: string }
  BULK_REMOVE_TAG: Many & { tag: string }
  REQUEST_TAG: TagRequest
  CANCEL_TAG_REQUEST: Nothing

  SET_TRIAGE: One & { triage: TriageState }
  BULK_SET_TRIAGE: { triage: TriageState }
  MARK_REVIEWED: One & { reviewed: boolean }
  BULK_MARK_REVIEWED: { reviewed: boolean }
  SET_RATING: One & { rating: number | null }
  SET_LABELS: { items: readonly LabelItem[] }
  SET_NOTE: One & { note: string }
  SET_TRIM: One & Pick<UiRecording, 'trimStartSeconds' | 'trimEndSeconds'>

  REQUEST_TRASH: Many & Anchored
  ARCHIVE: Many
  REQUEST_TRASH_FILE: One
  REQUEST_DELETE_PERMANENT: Many & Anchored
  CONFIRM: Nothing
  CANCEL_CONFIRM: Nothing
  RESTORE: Many

  UPDATE_TRANSCRIPT: One &
    Pick<UiRecording, 'transcript'> & {
      originalTranscript?: UiRecording['originalTranscript'] | undefined
      userEdited?: boolean | undefined
    }
  RESET_TRANSCRIPT: One & { transcript?: UiRecording['transcript'] | undefined }

  SET_ANALYZING: One
  CLEAR_PROCESSING: One
  RETRY_PROCESSING: One
  APPLY_ANALYSIS: One & {
    status: 'ready' | 'failed'
    error?: string | null | undefined
    contentStyle: ContentStyle
    description: string
    backgroundVoice?: boolean | undefined
  } & Required<Pick<RecordingClassification, 'confidence' | 'components'>>

  PLAY_TOGGLE: One
  PLAY: Nothing
  PAUSE: Nothing
  SEEK: { positionSeconds: number }
  SEEK_FOR: One & { positionSeconds: number }
  JUMP: { deltaSeconds: number }
  JUMP_FOR: One & { deltaSeconds: number }
  SET_SPEED: { speed: number }
  TICK: { positionSeconds: number }
}

/** What an undo puts back. */
export type LabelItem = Readonly<One & Partial<Pick<UiRecording, 'tags' | 'reviewed'>>>

export type ActionType = keyof ActionFields
export type ActionOf<T extends ActionType> = { [K in T]: Readonly<{ type: K } & ActionFields[K]> }[T]
export type LibraryAction = ActionOf<ActionType>

/** What each action does to the state. One that changes nothing answers the very same state. */
export type Effects = { [T in ActionType]: (state: LibraryState, action: ActionOf<T>) => LibraryState }

export const LAYOUT_KEY = 'kpl.libraryLayout'

export const createInitialState = (): LibraryState => ({
  recordings: [],
  loadStatus: 'idle',
  loadError: null,
  sourceLabel: null,
  withAudioCount: 0,
  totalAudioBytes: 0,
  totalAudioBytesLabel: '0 B',
  analyzedCount: 0,
  notListedCount: 0,
  sidebarFilter: 'all',
  tagFilter: null,
  removedIds: [],
  groupFilter: null,
  triageFilter: null,
  songGroups: [],
  categoryFilter: 'all',
  contentStyleFilter: 'all',
  dateFilter: null,
  search: '',
  sort: 'newest',
  selectedIds: [],
  activeRecordingId: null,
  detailPanelVisible: true,
  viewMode: 'studio',
  libraryLayout: readStored(LAYOUT_KEY) === 'rows' ? 'rows' : 'cards',
  playback: { recordingId: null, playing: false, positionSeconds: 0, speed: 1 },
  confirmation: null,
  tagRequest: null,
  titleEditingId: null,
  snippetSelection: null,
  manageTagsHint: false,
  autoAdvanceOnReviewed: false,
  studioPanel: 'memos',
})

/** The fields that a change sets. A record whose fields already hold them stays the very same record. */
type RecordChange = (recording: UiRecording) => Partial<UiRecording>

export const updateEvery = (state: LibraryState, change: RecordChange) =>
  withChanges(state, {
    recordings: state.recordings.map((recording) => withChanges(recording, change(recording))),
  })

export function updateMany(state: LibraryState, ids: readonly string[], change: RecordChange) {
  const wanted = new Set(ids)
  return updateEvery(state, (recording) =>
    wanted.has(recording.id) || wanted.has(trackKey(recording)) ? change(recording) : {},
  )
}

export const updateRecording = (state: LibraryState, id: string, change: RecordChange) =>
  updateMany(state, [id], change)
