import { isWordsOnlyId } from '../shared/sourceIds.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { buildCompositeSource } from './buildSource.ts'
import type { CompositeSource } from './compositeSource.ts'
import { sameRecords } from './sameRecords.ts'

/** How many recordings a source is asked for by whoever wants them all. */
export const LIBRARY_LIMIT = 5000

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
  #built: LibrarySource
  #last: Listing | null = null
  #revisions = 0

  constructor(build: () => LibrarySource = buildCompositeSource) {
    this.#build = build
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

  /** Asks every source. */
  async list(): Promise<Listing> {
    const now = this.#build()
    // A source keeps what it has read, so the one that is there goes on while it would be the same.
    if (now.description !== this.#built.description) this.#built = now
    const records = await this.source.listRecordings({ limit: LIBRARY_LIMIT })
    const last = this.#last
    if (last && sameRecords(last.records, records)) return last
    this.#revisions += 1
    this.#last = {
      records,
      byId: new Map(records.map((record) => [record.sourceId, record])),
      revision: this.#revisions,
    }
    return this.#last
  }

  /** The recording of exactly this id. The sources are asked only when the last listing didn't have it. */
  async findWhole(id: string) {
    return this.#last?.byId.get(id) ?? (await this.list()).byId.get(id) ?? null
  }

  /** The same, or the recording that a words-only track has become: somebody may still be writing on the track. */
  async findWritten(id: string) {
    const whole = await this.findWhole(id)
    if (whole || !isWordsOnlyId(id)) return whole
    return this.#last?.records.find(({ rawMetadata }) => rawMetadata.madeOn === id) ?? null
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
