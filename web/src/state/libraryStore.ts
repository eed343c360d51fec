import { errorMessage } from '#shared/errorMessage.ts'
import type { SongGroup } from '#shared/songGroup.ts'
import { fetchSongGroups } from '../data/api/groups.ts'
import { fetchRecordings, fetchRecordingsIfAny } from '../data/api/library.ts'
import { serverContact } from '../data/serverContact.ts'
import { recordingNowOf } from '../data/trackKey.ts'
import type { UiRecording } from '../data/types.ts'
import { archiveActionFor } from './archiveRequest.ts'
import { EditQueue } from './editQueue.ts'
import { recordReader } from './knownRecords.ts'
import { libraryReducer } from './libraryReducer.ts'
import { type EditRequest, requestFor } from './libraryRequests.ts'
import { getVisibleRecordings } from './librarySelectors.ts'
import { createInitialState, type LibraryAction, type LibraryState } from './libraryState.ts'
import { inverseNow, popUndo, pushUndo, type UndoEntry, undoEntryFor, undoMenuLabel } from './undoStack.ts'

export const LIBRARY_REFRESH_MS = 20_000
/** How soon a library that couldn't be read is asked for again. */
const RETRY_MS = 3000

/** What the views see of the store, and do with it. The operations are the same for its whole life. */
export type LibraryContextValue = Readonly<{
  state: LibraryState
  /** The rows that pass the filters, in their order. */
  visible: readonly UiRecording[]
  activeRecording: UiRecording | null
  undoLabel: string
  canUndo: boolean
  /** A new object with every undo. */
  lastUndone: Readonly<{ label: string; seq: number }> | null
  /** The label of what the server is taking back just now. */
  undoing: string | null
  /** What the server refused to keep, in plain words, until the next change. */
  unsaved: string | null
}> &
  Pick<
    LibraryStore,
    | 'dispatch'
    | 'reload'
    | 'refresh'
    | 'undo'
    | 'pushUndoEntry'
    | 'sendEdit'
    | 'editsSaved'
    | 'setEditedWords'
    | 'showUnsaved'
    | 'onReceived'
  >

/** Everything that decides which rows are listed. */
const LIST_INPUTS = [
  'recordings',
  'search',
  'sidebarFilter',
  'tagFilter',
  'groupFilter',
  'triageFilter',
  'songGroups',
  'categoryFilter',
  'contentStyleFilter',
  'dateFilter',
  'sort',
] as const satisfies (keyof LibraryState)[]

function visibleReader() {
  let last: { state: LibraryState; rows: readonly UiRecording[] } | undefined
  return (state: LibraryState) => {
    const before = last?.state
    const isSameList = before && LIST_INPUTS.every((input) => before[input] === state[input])
    last = { state, rows: last && isSameList ? last.rows : getVisibleRecordings(state) }
    return last.rows
  }
}

/** Whether the takes of a song get other names with it, which is the server's to do. */
const renamesTakes = ({ recordings }: LibraryState, action: LibraryAction) =>
  (action.type === 'RENAME' || action.type === 'WITHDRAW_TITLE') &&
  recordings.some(({ takeOf }) => takeOf?.familyId === action.id)

/** A field saves what was typed when it's left, which closing the window alone doesn't do. */
function leaveField() {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}

/** The window's one copy of the library, kept in step with the server. */
export class LibraryStore {
  /** The user's preference, as it is now. */
  askBeforeArchiving = true

  #state = createInitialState()
  #undoStack: readonly UndoEntry[] = []
  #lastUndone: LibraryContextValue['lastUndone'] = null
  #undoing: string | null = null
  #unsaved: string | null = null
  #value: LibraryContextValue | null = null
  readonly #listeners = new Set<() => void>()
  readonly #receivers = new Set<(library: LibraryContextValue) => void>()

  readonly #edits = new EditQueue()
  readonly #readRecords = recordReader()
  readonly #visibleOf = visibleReader()
  #editedWordsId: string | null = null
  /** Counts the full loads: only the latest one's answer is taken. */
  #loads = 0
  #retry: ReturnType<typeof setTimeout> | undefined
  #refreshing: Promise<void> | null = null

  /** Loads the library and keeps it fresh until the answered function is called. */
  start = () => {
    const refresh = () => void this.refresh()
    const timer = setInterval(refresh, LIBRARY_REFRESH_MS)
    document.addEventListener('visibilitychange', refresh)
    window.addEventListener('focus', refresh)
    window.addEventListener('beforeunload', this.#keepPage)
    window.addEventListener('pagehide', this.#leavePage)
    this.reload()
    return () => {
      clearInterval(timer)
      clearTimeout(this.#retry)
      document.removeEventListener('visibilitychange', refresh)
      window.removeEventListener('focus', refresh)
      window.removeEventListener('beforeunload', this.#keepPage)
      window.removeEventListener('pagehide', this.#leavePage)
      this.#loads += 1
    }
  }

  /** What waits for a server that's away goes with the window, so the browser asks first. */
  #keepPage = (event: BeforeUnloadEvent) => {
    // A busy window may be gone before it hears more of its end than this.
    leaveField()
    if (serverContact() === 'lost' && this.#edits.areUnderWay) event.preventDefault()
  }

  #leavePage = () => {
    leaveField()
    this.#edits.sendWaiting()
  }

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  /** The very same object until something changes. */
  value = () => {
    this.#value ??= this.#newValue()
    return this.#value
  }

  #newValue(): LibraryContextValue {
    const state = this.#state
    const visibleOf = this.#visibleOf
    return {
      state,
      // Worked out only for a view that lists them.
      get visible() {
        return visibleOf(state)
      },
      activeRecording: state.recordings.find(({ id }) => id === state.activeRecordingId) ?? null,
      undoLabel: undoMenuLabel(this.#undoStack),
      canUndo: this.#undoStack.length > 0,
      lastUndone: this.#lastUndone,
      undoing: this.#undoing,
      unsaved: this.#unsaved,
      dispatch: this.dispatch,
      reload: this.reload,
      refresh: this.refresh,
      undo: this.undo,
      pushUndoEntry: this.pushUndoEntry,
      sendEdit: this.sendEdit,
      editsSaved: this.editsSaved,
      setEditedWords: this.setEditedWords,
      showUnsaved: this.showUnsaved,
      onReceived: this.onReceived,
    }
  }

  #show(state: LibraryState, undoStack = this.#undoStack, lastUndone = this.#lastUndone) {
    if (state === this.#state && undoStack === this.#undoStack && lastUndone === this.#lastUndone) return
    this.#state = state
    this.#undoStack = undoStack
    this.#lastUndone = lastUndone
    this.#tell()
  }

  showUnsaved = (unsaved: string | null) => {
    if (unsaved === this.#unsaved) return
    this.#unsaved = unsaved
    this.#tell()
  }

  /** Gets the library each time the server has sent it, also when nothing is new. Ends when the answered function is called. */
  onReceived = (receiver: (library: LibraryContextValue) => void) => {
    this.#receivers.add(receiver)
    return () => void this.#receivers.delete(receiver)
  }

  #handOut() {
    for (const receiver of this.#receivers) receiver(this.value())
  }

  #tell() {
    this.#value = null
    for (const listener of this.#listeners) listener()
  }

  #apply(...actions: LibraryAction[]) {
    this.#show(actions.reduce<LibraryState>(libraryReducer, this.#state))
  }

  /** Shows the change at once and sends it. Where that fails, what the server holds is shown instead. */
  dispatch = (action: LibraryAction) => this.#do(action)

  /** `undone` is the label of what the action takes back. */
  #do(asked: LibraryAction, undone?: string) {
    const before = this.#state
    const action = archiveActionFor(asked, this.askBeforeArchiving)
    const undo = undone === undefined ? undoEntryFor(before, action) : null
    const request = requestFor(before, action)
    this.#show(libraryReducer(before, action), undo ? pushUndo(this.#undoStack, undo) : this.#undoStack)
    if (!request) return
    this.showUnsaved(null)
    void this.#send(request, action, undone)
    // A take may be renamed next, and an undo must know what it was called. A refresh under way waits for this edit, too.
    if (renamesTakes(before, action) && !this.#refreshing) void this.refresh({ force: true })
  }

  async #send({ send, aside }: EditRequest, action: LibraryAction, undone?: string) {
    const request = () => send((action) => this.#apply(action))
    try {
      await (aside ? request() : this.#edits.send(request))
    } catch (error) {
      // A typed title is in the words themselves, since the list is about to show the old one again.
      const what = action.type === 'RENAME' ? `The title “${action.title}”` : 'Your last change'
      const refused = undone === undefined ? `${what} wasn’t saved` : `${undone} wasn’t undone`
      // The window has already said that the edit was undone, which no longer holds.
      if (undone !== undefined) this.#show(this.#state, this.#undoStack, null)
      this.showUnsaved(`${refused}: ${errorMessage(error)}`)
      this.reload()
    }
  }

  /** For a view that saves an edit of its own: in order with the others, and safe from a refresh asked for before it. */
  sendEdit = <Answer>(request: () => Promise<Answer>) => this.#edits.send(request)

  /** For a request whose answer depends on what the user changed just before it. */
  editsSaved = async () => {
    await this.#edits.settled()
  }

  /** While a recording's words are being edited, a refresh leaves them alone. */
  setEditedWords = (id: string | null) => {
    this.#editedWordsId = id
  }

  undo = () => {
    const { entry, rest } = popUndo(this.#undoStack)
    if (!entry) return null
    const { label, run } = entry
    this.#show(this.#state, rest)
    for (const action of inverseNow(entry, this.#state.recordings)) this.#do(action, label)
    if (run) void this.#undoOnServer(label, run)
    else this.#showUndone(label)
    return label
  }

  #showUndone(label: string) {
    this.#show(this.#state, this.#undoStack, { label, seq: (this.#lastUndone?.seq ?? 0) + 1 })
  }

  /** Nothing shows the outcome before the server has said it, which may take seconds. */
  async #undoOnServer(label: string, run: () => Promise<string>) {
    this.#undoing = label
    this.#tell()
    try {
      const more = await run().finally(() => {
        this.#undoing = null
      })
      this.#showUndone(label + more)
      await this.refresh({ force: true })
    } catch (error) {
      this.showUnsaved(`${label} wasn’t undone: ${errorMessage(error)}`)
      this.reload()
    }
  }

  /** Answers how to take it off again, for what comes to nothing. */
  pushUndoEntry = (entry: UndoEntry) => {
    this.#show(this.#state, pushUndo(this.#undoStack, entry))
    return () =>
      this.#show(
        this.#state,
        this.#undoStack.filter((other) => other !== entry),
      )
  }

  /** The full load: what the server holds replaces everything. */
  reload = () => {
    this.#apply({ type: 'LOAD_START' })
    void this.#load()
  }

  async #load() {
    clearTimeout(this.#retry)
    this.#loads += 1
    const load = this.#loads
    try {
      const loaded = await this.#fetchLibrary(fetchRecordingsIfAny)
      if (!loaded) return
      const { titleEditingId, activeRecordingId } = this.#state
      const { recordings } = loaded.library
      const typed = recordingNowOf(recordings, titleEditingId ?? this.#editedWordsId)
      // The next key must not mean another track because the last change was refused.
      const open = typed ?? recordingNowOf(recordings, activeRecordingId)
      this.#apply(
        { type: 'LOAD_SUCCESS', ...loaded.library },
        { type: 'SET_SONG_GROUPS', groups: loaded.groups },
        // Nothing is refreshed while a question or a title is open, so neither may lose its place on screen.
        { type: 'CANCEL_CONFIRM' },
        ...(typed ? [] : [{ type: 'END_TITLE_EDIT' } as const]),
        ...(open ? [{ type: 'SELECT_RECORDING', id: open.id } as const] : []),
      )
      this.#handOut()
    } catch (error) {
      if (load !== this.#loads) return
      const message = error instanceof Error ? error.message : ''
      this.#apply({
        type: 'LOAD_ERROR',
        message: message || 'Failed to load Voice Memos from the local API.',
      })
      // Quietly: the window opens by itself once the server is back.
      this.#retry = setTimeout(() => this.#load(), RETRY_MS)
    }
  }

  /** Brings in what is new and leaves the user's place in the library alone. Never fails. */
  refresh = async ({ force = false } = {}) => {
    const { loadStatus, confirmation, titleEditingId } = this.#state
    if (loadStatus !== 'ready') return
    const isBusy = confirmation !== null || titleEditingId !== null || this.#refreshing || document.hidden
    if (isBusy && !force) return
    while (this.#refreshing) await this.#refreshing
    this.#refreshing = this.#merge().finally(() => {
      this.#refreshing = null
    })
    await this.#refreshing
  }

  async #merge() {
    // A full load may have begun while this one waited.
    if (this.#state.loadStatus !== 'ready') return
    try {
      // Voice Memos may be out of reach for a moment: that takes nothing off the screen.
      const loaded = await this.#fetchLibrary(fetchRecordings)
      if (!loaded) return
      this.#apply(
        { type: 'MERGE_RECORDINGS', ...loaded.library, editedWordsId: this.#editedWordsId },
        { type: 'SET_SONG_GROUPS', groups: loaded.groups },
      )
      this.#handOut()
    } catch {
      // The next refresh tries again.
    }
  }

  /**
   * The library as the server has it after all edits so far. A list that was asked for before an edit arrived may not
   * know of it, so it's asked for again. Null once a later full load has begun, which brings more.
   */
  async #fetchLibrary(fetchList: typeof fetchRecordingsIfAny) {
    const load = this.#loads
    for (;;) {
      const sent = await this.#edits.settled()
      if (load !== this.#loads) return null
      const [list, groups] = await Promise.all([fetchList(), fetchSongGroups().catch((): SongGroup[] => [])])
      if (load !== this.#loads) return null
      if (sent !== this.#edits.sent) continue
      const library = {
        recordings: this.#readRecords(list.recordings),
        sourceLabel: list.source,
        withAudioCount: list.withAudio,
        totalAudioBytes: list.totalAudioBytes ?? 0,
        totalAudioBytesLabel: list.totalAudioBytesLabel ?? '0 B',
        analyzedCount: list.analyzedCount ?? 0,
        notListedCount: Math.max(0, list.total - list.recordings.length),
      }
      return { library, groups }
    }
  }
}
