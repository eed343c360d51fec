import { sameWords } from '#shared/sameWords.ts'
import { isWordsOnlyId } from '#shared/sourceIds.ts'
import { fetchRecording } from '../../../data/api/library.ts'
import { recordingNowOf } from '../../../data/trackKey.ts'
import { holdStored } from '../../../lib/storage.ts'
import type { LibraryContextValue } from '../../../state/libraryStore.ts'
import { shownWords } from '../../../state/refusedWords.ts'
import { sameValue } from '../../../state/withChanges.ts'
import { holdAll, segmentsOf } from './editedWords.ts'
import { isTypingWords } from './isTypingWords.ts'
import { forgetEdit, type KeptEdit, keptPlaces, keptPlacesOf, readKept } from './keptEdits.ts'
import { change, editOf, endEdit, type OpenEdit, openEdits, saveEdit, show } from './openEdits.ts'

/** What was typed elsewhere since, if anything. Null where the server has it all, as when its answer came too late. */
async function readUnsaved(kept: KeptEdit) {
  const stored = await fetchRecording(kept.recordingId).catch(() => null)
  const words = stored?.transcript?.segments ?? []
  const typed = segmentsOf(kept)
  const isNewer = Boolean(stored?.transcript?.userEdited) && !sameWords(words, kept.known)
  // A browser that crashed may come back with what it had kept long before the last save.
  const isSaved = stored && (sameValue(words, typed) || (isNewer && holdAll(words, typed)))
  return isSaved ? null : { newer: isNewer ? (stored?.transcript ?? null) : null }
}

/** Opens the edit that a closed window left in the storage. This window holds the lock of its place now. */
async function takeOver(place: string, letGo: (() => void) | null, isWanted = () => true) {
  const kept = readKept(place)
  const unsaved = kept && (await readUnsaved(kept))
  if (kept && !unsaved) forgetEdit(place)
  if (!unsaved || !isWanted() || editOf(kept.recordingId)) {
    letGo?.()
    return
  }
  show({
    ...kept,
    error: kept.error ?? 'the window was closed too soon.',
    place,
    letGo: Promise.resolve(letGo),
    caret: null,
    saving: null,
    closing: false,
    ...unsaved,
  })
}

/** Opens what a window that's gone couldn't save of a recording's words, for as long as they're shown. */
export function reopenKept(recordingId: string, shown: AbortSignal) {
  for (const place of keptPlacesOf(recordingId)) {
    void holdStored(place, shown).then((letGo) => takeOver(place, letGo, () => !shown.aborted))
  }
}

/** Opens what windows that are gone couldn't save, of all recordings that can still be written on. */
async function takeOverAll(isThere: (recordingId: string) => boolean) {
  const own = new Set(openEdits().map(({ place }) => place))
  const left = keptPlaces().filter((place) => !own.has(place) && isThere(readKept(place)?.recordingId ?? ''))
  await Promise.all(
    left.map(async (place) => {
      const letGo = await holdStored(place, AbortSignal.timeout(1000))
      if (letGo) await takeOver(place, letGo)
    }),
  )
}

const isTypedOn = (recordingId: string) => recordingId === shownWords.get() && isTypingWords()

/** False where the server refuses it again. */
async function tryAgain(edit: OpenEdit, library: LibraryContextValue) {
  const { recordingId } = edit
  const unsaved = await readUnsaved(edit)
  // The user may have come back to it.
  if (isTypedOn(recordingId) || editOf(recordingId) !== edit) return true
  if (!unsaved) {
    endEdit(edit)
    // The list had no news of words that were open.
    await library.refresh({ force: true })
    return true
  }
  change(recordingId, unsaved)
  const isSaved = await saveEdit(recordingId, library, { staysOpen: true, isRetry: true })
  if (isSaved && !isTypedOn(recordingId)) return saveEdit(recordingId, library, { isRetry: true })
  return isSaved || Boolean(editOf(recordingId)?.newer)
}

async function tryAll(library: LibraryContextValue) {
  // Words alone bring their track back.
  const isThere = (id: string) => isWordsOnlyId(id) || Boolean(recordingNowOf(library.state.recordings, id))
  await takeOverAll(isThere)
  for (const edit of openEdits()) {
    const { recordingId, error, saving } = edit
    if (error === null || saving || isTypedOn(recordingId) || !isThere(recordingId)) continue
    // An index that's locked holds the server up for seconds each time. The others come first in the next round.
    if (!(await tryAgain(edit, library))) return
  }
}

let isTrying = false

/** Tries to save what was refused before, and what windows that are gone have left. */
export async function saveUnsaved(library: LibraryContextValue) {
  if (isTrying) return
  isTrying = true
  await tryAll(library).finally(() => {
    isTrying = false
  })
}
