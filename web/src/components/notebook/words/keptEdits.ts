import { inLibrary, readStored, storedKeys, writeStored } from '../../../lib/storage.ts'
import type { EditedWords } from './editedWords.ts'

/** An edit that no server has yet, for a window that ends before it does. */
export interface KeptEdit extends EditedWords {
  /** The track's key, which may be an older id than its recording's. */
  recordingId: string
  /** Why it couldn't be saved, if that was tried. */
  error: string | null
  /** The user wants it in place of what was typed elsewhere, of which the server then keeps a copy. */
  insists?: boolean
}

const PLACES = inLibrary('kpl.unsavedWords.')
const placesFor = (recordingId: string) => `${PLACES}${encodeURIComponent(recordingId)}/`

/** Windows share their storage, so each edit has a place of its own. */
export const newPlace = (recordingId: string) => placesFor(recordingId) + crypto.randomUUID()

export const keptPlaces = () => storedKeys(PLACES)
export const keptPlacesOf = (recordingId: string) => storedKeys(placesFor(recordingId))

const WRITE_EVERY_MS = 1000

/** What is typed, until it's written. */
const unwritten = new Map<string, KeptEdit>()

export function keepEdit(
  place: string,
  { recordingId, view, known, opened, typed, sent, error, insists }: KeptEdit,
) {
  unwritten.delete(place)
  writeStored(place, JSON.stringify({ recordingId, view, known, opened, typed, sent, error, insists }))
}

export function writeEdits() {
  for (const [place, edit] of unwritten) keepEdit(place, edit)
}

/** For edits that change with every letter: a whole song takes its time to write. */
export function keepEditSoon(place: string, edit: KeptEdit) {
  if (!unwritten.size) setTimeout(writeEdits, WRITE_EVERY_MS)
  unwritten.set(place, edit)
}

export function forgetEdit(place: string) {
  unwritten.delete(place)
  writeStored(place, null)
}

export function readKept(place: string): KeptEdit | null {
  const kept = readStored(place)
  return kept === null ? null : JSON.parse(kept)
}
