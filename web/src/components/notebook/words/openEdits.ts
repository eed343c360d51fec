import { useSyncExternalStore } from 'react'
import type { ApiTranscript } from '#shared/apiRecording.ts'
import { errorMessage } from '#shared/errorMessage.ts'
import { sameWords } from '#shared/sameWords.ts'
import type { TranscriptSegment } from '#shared/transcript.ts'
import { NewerWordsError, undoWordsEdit } from '../../../data/api/edits.ts'
import { type EditorSeed, editorSeed } from '../../../data/transcriptEdit.ts'
import { holdStored } from '../../../lib/storage.ts'
import { watched } from '../../../lib/watched.ts'
import type { LibraryContextValue } from '../../../state/libraryStore.ts'
import { refusedWords } from '../../../state/refusedWords.ts'
import { transcriptAction } from '../../../state/transcriptAction.ts'
import type { UndoEntry } from '../../../state/undoStack.ts'
import { holdAll, isChanged, segmentsOf } from './editedWords.ts'
import { forgetEdit, type KeptEdit, keepEdit, keepEditSoon, newPlace } from './keptEdits.ts'
import { storeWords } from './storeWords.ts'

export interface EditCaret {
  field: 'lyric' | 'chord'
  line: number
  /** In UTF-16 units. */
  column: number
  /** Where the line was clicked on the screen, which is where it stays. */
  top?: number
}

/**
 * The words being edited in this window. What is typed exists nowhere else until the server has it, so an edit belongs to
 * no view: it stays here until it's saved, whatever closes, and in the window's storage from the first change.
 *
 * An edit is replaced with each change but for what is typed, which changes in place: nothing is drawn anew for it.
 */
export interface OpenEdit extends KeptEdit {
  /** In the window's storage. */
  readonly place: string
  /** Leaves it to other windows. */
  readonly letGo: Promise<(() => void) | null>
  /** Where the caret goes as soon as there's a field; null leaves the focus where it is. */
  readonly caret: EditCaret | 'start' | null
  /** The save that's under way, and whether it went well. */
  readonly saving: Promise<boolean> | null
  /** It ends with that, so nothing more can be typed. */
  readonly closing: boolean
  /** What was typed elsewhere since. The user chooses between the two. */
  readonly newer: ApiTranscript | null
}

type Library = Pick<LibraryContextValue, 'dispatch' | 'sendEdit' | 'showUnsaved' | 'pushUndoEntry'>

const edits = watched<ReadonlyMap<string, OpenEdit>>(new Map())
export const openEdits = () => [...edits.get().values()]
/** The open edit of a track, by its key, which may be an older id than its recording's. */
export const editOf = (recordingId: string) => edits.get().get(recordingId) ?? null

export const useOpenEdit = (recordingId: string) =>
  useSyncExternalStore(edits.subscribe, () => editOf(recordingId))

edits.subscribe(() => {
  const refused = openEdits().filter(({ error }) => error !== null)
  refusedWords.set(new Set(refused.map(({ recordingId }) => recordingId)))
})

function withoutEdit({ recordingId }: OpenEdit) {
  const others = new Map(edits.get())
  others.delete(recordingId)
  return others
}

/** What was changed last comes last. */
export const show = (edit: OpenEdit) => edits.set(withoutEdit(edit).set(edit.recordingId, edit))

export function change(recordingId: string, changes: Partial<OpenEdit>) {
  const edit = editOf(recordingId)
  if (edit) show({ ...edit, ...changes })
}

interface Beginning extends Pick<OpenEdit, 'recordingId' | 'caret' | 'view'> {
  segments: readonly TranscriptSegment[]
  lyrics: boolean
}

export function beginEdit({ recordingId, segments, lyrics, view, caret }: Beginning) {
  if (editOf(recordingId)) return
  const isNew = segments.length === 0
  const opened = editorSeed(isNew ? [{ t: 0, text: '' }] : segments, lyrics && !isNew)
  const place = newPlace(recordingId)
  show({
    recordingId,
    place,
    letGo: holdStored(place),
    // Chords come once there are words to put them over.
    view: isNew ? 'text' : view,
    known: segments,
    opened,
    typed: { ...opened },
    caret,
    error: null,
    saving: null,
    closing: false,
    newer: null,
  })
}

export function typeWords({ place, typed, ...edit }: OpenEdit, changes: Partial<EditorSeed>) {
  Object.assign(typed, changes)
  keepEditSoon(place, { ...edit, typed })
}

/** It's over: saved, or given up by the user. */
export function endEdit(edit: OpenEdit) {
  forgetEdit(edit.place)
  edits.set(withoutEdit(edit))
  void edit.letGo.then((give) => give?.())
}

/** What was typed meanwhile isn't saved yet. */
function stayOpen(edit: OpenEdit) {
  if (isChanged(edit)) keepEdit(edit.place, edit)
  else forgetEdit(edit.place)
  show(edit)
}

async function takeBack(edit: OpenEdit) {
  const { recordingId, place } = edit
  if (editOf(recordingId)?.place === place) throw new Error('They aren’t saved yet.')
  const before = segmentsOf({ ...edit, typed: edit.opened })
  const undone = segmentsOf(edit)
  const lost = undone.filter((line) => !holdAll(before, [line]))
  // One line is soon typed again. More of them stay among the original texts.
  const stored = await undoWordsEdit(recordingId, { edit: place, keepReplaced: lost.length > 1 })
  // Whoever has gone back to the words meanwhile types on those that were there before the answer.
  const next = editOf(recordingId)
  if (next && sameWords(next.known, undone)) change(recordingId, { known: stored?.segments ?? [] })
  return stored
}

const undoOf = (edit: OpenEdit, { dispatch, sendEdit }: Library): UndoEntry => ({
  label: 'Edit words',
  inverse: [],
  edit: edit.place,
  async run() {
    // In turn with the saves: the edit's last one may still be on its way.
    const stored = await sendEdit(() => takeBack(edit))
    dispatch(transcriptAction(edit.recordingId, stored))
    return ''
  },
})

/** ⌘Z means an edit as soon as that is on its way, but not one that was refused, until it's saved after all. */
async function letUndo(edit: OpenEdit, library: Library, saving: Promise<boolean>) {
  const undo = undoOf(edit, library)
  const takeOff = edit.error === null ? library.pushUndoEntry(undo) : null
  const isSaved = await saving
  if (isSaved && !takeOff) library.pushUndoEntry(undo)
  // What was saved of it before can still be undone.
  if (!isSaved && !edit.sent) takeOff?.()
}

async function send(edit: OpenEdit, { dispatch, sendEdit }: Library, staysOpen: boolean) {
  const { recordingId, place, known, insists } = edit
  const sent = segmentsOf(edit)
  try {
    const stored = await sendEdit(() => {
      // An undo that was answered only now has brought others back.
      const knownNow = editOf(recordingId)?.known ?? known
      return storeWords(recordingId, sent, knownNow, { edit: place, keepReplaced: insists })
    })
    dispatch(transcriptAction(recordingId, stored))
    const saved = { known: stored?.segments ?? [], sent, error: null, insists: false }
    if (staysOpen) stayOpen({ ...edit, ...saved, caret: null })
    else endEdit(edit)
    return true
  } catch (failure) {
    const newer = failure instanceof NewerWordsError ? failure.words : null
    const error = errorMessage(failure)
    keepEdit(edit.place, { ...edit, error })
    change(recordingId, { saving: null, closing: false, caret: null, error, newer })
    return false
  }
}

/**
 * Saves what was typed, for the recording it was typed on, and ends the edit unless it stays open. All who ask meanwhile
 * get one answer. What the user was told stays while that's only tried again.
 */
export function saveEdit(
  recordingId: string,
  library: Library,
  { staysOpen = false, isRetry = false } = {},
): Promise<boolean> {
  const edit = editOf(recordingId)
  // The save that's under way may leave it open.
  if (edit?.saving) return edit.saving.then((saved) => saved && saveEdit(recordingId, library, { staysOpen }))
  if (edit?.newer) return Promise.resolve(false)
  if (!edit || !(edit.insists || isChanged(edit))) {
    if (edit && !staysOpen) endEdit(edit)
    return Promise.resolve(true)
  }
  const saving = send(edit, library, staysOpen)
  if (!isRetry) library.showUnsaved(null)
  void letUndo(edit, library, saving)
  // Whoever comes back meanwhile, by a key or a click in the list, goes on from there.
  change(recordingId, { saving, closing: !staysOpen, caret: null, error: isRetry ? edit.error : null })
  return saving
}

/** The user has seen what was typed elsewhere, and wants their own words. */
export function insistOnEdit({ recordingId, newer }: OpenEdit, library: Library) {
  if (newer) change(recordingId, { known: newer.segments, newer: null, insists: true })
  return saveEdit(recordingId, library)
}

/** The user wants the words that were typed elsewhere. */
export function giveWay(edit: OpenEdit, { dispatch, refresh }: LibraryContextValue) {
  dispatch(transcriptAction(edit.recordingId, edit.newer))
  endEdit(edit)
  // While the user chose, they may have been written on.
  void refresh({ force: true })
}
