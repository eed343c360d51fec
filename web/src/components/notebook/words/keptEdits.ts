import { readStored, storedKeys, writeStored } from '../../../lib/storage.ts'
import type { EditedWords } from './editedWords.ts'

/** An edit that no server has yet, for a window that ends before it does. */
export interface KeptEdit extends EditedWords {
  recordingId: string
  /** Why it couldn't be saved, if that was tried. */
  error: string | null
  /** The user wants it in place of what was typed elsewhere, of which the server then keeps a copy. */
  insists?: boolean
}

const PLACES = 'kpl.unsavedWords.'
const placesFor = (recordingId: string) => `${PLACES}${encodeURIComponent(recordingId)}/`

/** Windows share their storage, so each edit has a place of its own. */
export const newPlace = (recordingId: string) => placesFor(recordingId) + crypto.randomUUID()

export const keptPlaces = () => storedKeys(PLACES)
export const keptPlacesOf = (recordingId: string) => storedKeys(placesFor(recordingId))

export const keepEdit = (
  place: string,
  { recordingId, view, known, opened, typed, sent, error, insists }: KeptEdit,
) => writeStored(place, JSON.stringify({ recordingId, view, known, opened, typed, sent, error, insists }))

export const forgetEdit = (place: string) => writeStored(place, null)

export function readKept(place: string): KeptEdit | null {
  const kept = readStored(place)
  return kept === null ? null : JSON.parse(kept)
}
