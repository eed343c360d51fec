import { errorMessage } from '#shared/errorMessage.ts'
import { WORDS_ONLY_PREFIX } from '#shared/sourceIds.ts'
import type { TranscriptSegment } from '#shared/transcript.ts'
import { NewerWordsError } from '../../data/api/edits.ts'
import { holdStored, inLibrary, readStored, storedKeys, writeStored } from '../../lib/storage.ts'

const WORDS_SAVE_DELAY_MS = 1500

/** What no server has yet, for a window that ends before it does. Each draft has a place of its own. */
const PLACES = inLibrary('kpl.newTrackDraft.')

/** Where this window keeps its drafts, and those that windows now gone left to it. The others are still being typed. */
const ownPlaces = new Set<string>()

/** A page that was loaded anew gets its place back from itself, which may take a moment. */
const TAKEOVER_WAIT_MS = 300

async function takeLeftDraft(place: string) {
  if (await holdStored(place, AbortSignal.timeout(TAKEOVER_WAIT_MS))) ownPlaces.add(place)
}
await Promise.all(storedKeys(PLACES).map(takeLeftDraft))

/** Their words become tracks just now, so the next blank track begins without them, however long that takes. */
const placesBeingSaved = new Set<string>()

interface Draft {
  /** The words get it as a track. */
  id: string
  text: string
}

function newDraft(): Draft {
  const id = `${WORDS_ONLY_PREFIX}${crypto.randomUUID()}`
  ownPlaces.add(PLACES + id)
  void holdStored(PLACES + id)
  return { id, text: '' }
}

export function readKeptDraft(): Draft | null {
  const place = storedKeys(PLACES).find((key) => ownPlaces.has(key) && !placesBeingSaved.has(key))
  return place === undefined ? null : { id: place.slice(PLACES.length), text: readStored(place) ?? '' }
}

type SendWords = (id: string, segments: readonly TranscriptSegment[]) => Promise<void>

/** Both throw a `NewerWordsError` when the track has other words by now. */
interface Saving {
  /** Makes the words a track of their own. */
  create: SendWords
  /** Gets the words that were saved last, too. */
  update: (...words: [...Parameters<SendWords>, known: readonly TranscriptSegment[]]) => Promise<void>
  onCreated: (id: string) => void
  /** Null once a save goes well again. */
  onFailed: (message: string | null) => void
}

/** A line each. */
const wordsAsSegments = (text: string) => text.split('\n').map((line) => ({ t: 0, text: line }))

/**
 * Makes tracks of the drafts that the blank track doesn't show. A server that was away long enough leaves several, and the next
 * window opens with one.
 */
export async function saveOtherDrafts(shownId: string, create: SendWords) {
  const others = storedKeys(PLACES).filter(
    (place) => place !== PLACES + shownId && ownPlaces.has(place) && !placesBeingSaved.has(place),
  )
  for (const place of others) placesBeingSaved.add(place)
  for (const place of others) {
    try {
      await create(place.slice(PLACES.length), wordsAsSegments(readStored(place) ?? ''))
      writeStored(place, null)
    } catch {
      // A later blank track shows it, with the reason.
    } finally {
      placesBeingSaved.delete(place)
    }
  }
  return others.length > 0
}

/** The words of the blank track, which are saved while they are typed: one save at a time, each of all there is by then. */
export class DraftWordsSaver {
  #id: string
  #text: string
  #saved: string | null = null
  #running: Promise<boolean> | null = null
  #timer: ReturnType<typeof setTimeout> | undefined
  readonly #saving: Saving

  constructor(saving: Saving) {
    const { id, text } = readKeptDraft() ?? newDraft()
    this.#id = id
    this.#text = text
    this.#saving = saving
  }

  get id() {
    return this.#id
  }

  get text() {
    return this.#text
  }

  get #place() {
    return PLACES + this.#id
  }

  /** The track that the words are, once they have been saved. */
  get trackId() {
    return this.#saved === null ? null : this.#id
  }

  type(text: string) {
    this.#text = text
    writeStored(this.#place, text.trim() ? text : null)
    clearTimeout(this.#timer)
    this.#timer = setTimeout(this.save, WORDS_SAVE_DELAY_MS)
  }

  /** True once all words are saved, also those that are typed meanwhile; false when that fails. Blank ones never are. */
  save = () => {
    clearTimeout(this.#timer)
    placesBeingSaved.add(this.#place)
    this.#running ??= this.#saveAll().finally(() => {
      this.#running = null
      placesBeingSaved.delete(this.#place)
    })
    return this.#running
  }

  /** Another window has written on the track, or recorded on it. What is typed here becomes a track of its own. */
  #leaveTrack() {
    writeStored(this.#place, null)
    this.#id = newDraft().id
    this.#saved = null
    placesBeingSaved.add(this.#place)
    writeStored(this.#place, this.#text)
  }

  async #saveAll() {
    const { create, update, onCreated, onFailed } = this.#saving
    while (this.#text.trim() && this.#text !== this.#saved) {
      const text = this.#text
      const known = this.#saved
      const words = wordsAsSegments(text)
      try {
        if (known === null) await create(this.#id, words)
        else await update(this.#id, words, wordsAsSegments(known))
      } catch (error) {
        if (error instanceof NewerWordsError) {
          this.#leaveTrack()
          continue
        }
        if (known !== null) {
          // The track may be gone, deleted by another window or by a restore. Then it's made anew.
          this.#saved = null
          continue
        }
        onFailed(errorMessage(error))
        return false
      }
      this.#saved = text
      onFailed(null)
      if (known === null) onCreated(this.#id)
    }
    writeStored(this.#place, null)
    return true
  }
}
