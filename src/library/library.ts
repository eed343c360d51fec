import type { ReadableIndex } from '../database/access.ts'
import { listDeletedSourceIds, listTrashedSourceIds } from '../database/recordingState.ts'
import { listTouchedSourceIds } from '../database/touched.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { isUserMadeSourceId, isWordsOnlyId } from '../shared/sourceIds.ts'
import type { VoiceMemoRecord, VoiceMemoSource } from '../voice-memos/types.ts'
import { buildCompositeSource } from './buildSource.ts'
import type { CompositeSource } from './compositeSource.ts'
import { isMemo, listGoneMemos } from './goneMemos.ts'
import { newestFirst } from './newestFirst.ts'
import { sameRecords } from './sameRecords.ts'

/** A source that isn't told how many answers with a few. */
export const listEverything = (source: VoiceMemoSource) =>
  source.listRecordings({ limit: Number.MAX_SAFE_INTEGER })

/** So many of the newest are shown, whatever the user did with them. More would make the window slow. */
export const LIBRARY_LIMIT = 5000

/**
 * The part of a library that is shown, worked on and grouped: the newest recordings, and every older one that is in `placed`.
 * What the user did something with is added to that. What was archived or deleted stays too, and takes no other's place.
 */
export function withoutOldest(
  index: ReadableIndex,
  recordings: readonly VoiceMemoRecord[],
  placed = new Set<string>(),
) {
  if (recordings.length <= LIBRARY_LIMIT) return recordings
  const putAway = new Set([...listTrashedSourceIds(index), ...listDeletedSourceIds(index)])
  const newest = new Set(
    recordings
      .filter(({ sourceId }) => !putAway.has(sourceId))
      .sort(newestFirst)
      .slice(0, LIBRARY_LIMIT),
  )
  for (const id of [...putAway, ...listTouchedSourceIds(index)]) placed.add(id)
  return recordings.filter(
    (recording) =>
      newest.has(recording) || placed.has(recording.sourceId) || isUserMadeSourceId(recording.sourceId),
  )
}

export interface LibrarySource {
  source: CompositeSource
  /** Which sources take part, and where they lie: another description is another library. */
  description: string
}

interface Listing {
  records: readonly VoiceMemoRecord[]
  byId: ReadonlyMap<string, VoiceMemoRecord>
  /** The same for as long as every recording stays as it is. */
  revision: number
}

/**
 * All of the user's recordings for a process that lives long. Sources that appear while it runs, such as a Voice Memos
 * store or a drive with imported audio, take part from the next listing on.
 */
export class Library {
  readonly #build: () => LibrarySource
  readonly #withIndex: WithIndex
  #built: LibrarySource
  #last: Listing | null = null
  #revisions = 0
  /** All that was listed so far: what listed a memo may go while somebody types under it. */
  readonly #known = new Map<string, VoiceMemoRecord>()

  constructor(build: () => LibrarySource = buildCompositeSource, withIndex: WithIndex = libraryIndex) {
    this.#build = build
    this.#withIndex = withIndex
    this.#built = build()
  }

  get source() {
    return this.#built.source
  }

  /** For when something that the sources read has changed: the next question asks them anew. */
  refresh() {
    this.#built = this.#build()
    this.#last = null
  }

  /** Asks every source, and the index for the memos that none has any more. */
  async list(): Promise<Listing> {
    const now = this.#build()
    // Sources keep what they have read, so they're replaced only when others take part.
    if (now.description !== this.#built.description) this.#built = now
    const listed = await listEverything(this.source)
    const gone = this.#withIndex((index) => listGoneMemos(index, listed))
    const records = [...listed, ...gone]
    const last = this.#last
    if (last && sameRecords(last.records, records)) return last
    for (const record of records) this.#known.set(record.sourceId, record)
    this.#revisions += 1
    this.#last = {
      records,
      byId: new Map(records.map((record) => [record.sourceId, record])),
      revision: this.#revisions,
    }
    return this.#last
  }

  /** Asks the sources only when the last listing lacks one of these, and then once, however many it lacks. */
  async #listingWith(ids: readonly string[]) {
    const last = this.#last
    return last && ids.every((id) => last.byId.has(id)) ? last : this.list()
  }

  /** The recording of exactly this id. */
  async findWhole(id: string) {
    return (await this.#listingWith([id])).byId.get(id) ?? null
  }

  /** The recording of this id, or the one that took the place of a words-only track: somebody may still write on that. */
  async findWritten(id: string) {
    return (await this.findAllWritten([id])).get(id) ?? null
  }

  /** Does as `findWritten`, and also finds a memo that isn't listed any more: words typed under it bring it back. */
  async findTypedOn(id: string) {
    const known = this.#known.get(id)
    return (await this.findWritten(id)) ?? (known && isMemo(known) ? known : null)
  }

  /** Does as `findWritten` for many: those there are, each under the id that was asked for. */
  async findAllWritten(ids: readonly string[]) {
    const found = new Map<string, VoiceMemoRecord>()
    if (!ids.length) return found
    const { byId, records } = await this.#listingWith(ids)
    for (const id of ids) {
      const isTaken = !byId.has(id) && isWordsOnlyId(id)
      const record = isTaken ? records.find(({ rawMetadata }) => rawMetadata.madeOn === id) : byId.get(id)
      if (record) found.set(id, record)
    }
    return found
  }

  /** The recording of this id, else the first whose id begins with it. For reading only: half an id must never change one. */
  async find(id: string) {
    const whole = await this.findWhole(id)
    return whole ?? this.#last?.records.find(({ sourceId }) => sourceId.startsWith(id)) ?? null
  }

  resolveAudio(record: VoiceMemoRecord) {
    return this.source.resolveAudio(record)
  }
}
