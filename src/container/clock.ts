import { join } from 'node:path'
import { jsonText, readJsonFile, replaceFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_CACHE_DIR } from '../filesystem/paths.ts'
import { isRecord } from '../shared/isRecord.ts'
import { formatSyncTimestamp } from '../shared/syncOp.ts'

export const SYNC_CLOCK_PATH = join(WORKBENCH_CACHE_DIR, 'sync-clock.json')

/** After the year 9999 comes no time that devices can read, so a clock that is there isn't followed. */
const END_OF_TIME = Date.parse('9999-01-01T00:00:00.000Z')

function readMark(path: string) {
  const file = readJsonFile(path)
  const lastIssued = isRecord(file) && typeof file.lastIssued === 'string' ? file.lastIssued : ''
  const mark = Date.parse(lastIssued)
  return Number.isNaN(mark) ? null : mark
}

/**
 * Stamps this Mac's ops. An edit made here after another device's was seen must count as the later one, however far ahead
 * that device's clock runs, so the time goes on from the latest stamp ever given or seen.
 */
export class MonotonicClock {
  readonly #path: string
  readonly #now: () => number
  #mark: number | null
  #kept: number | null

  constructor({ filePath = SYNC_CLOCK_PATH, now = Date.now } = {}) {
    this.#path = filePath
    this.#now = now
    this.#mark = readMark(filePath)
    this.#kept = this.#mark
  }

  /**
   * The stamps of ops for changes made at these times, the first change first. One that waited for days must not beat what
   * was changed elsewhere since, unless it was seen here. Kept before they're used: a stamp must not be given twice, even
   * after a crash.
   */
  stampsFor(times: readonly number[]) {
    const stamps = times.map((madeAt) => this.#next(madeAt))
    this.persist()
    return stamps
  }

  #next(madeAt: number) {
    const now = Math.floor(Math.min(this.#now(), madeAt))
    this.#mark = this.#mark === null ? now : Math.max(now, this.#mark + 1)
    return formatSyncTimestamp(new Date(this.#mark))
  }

  /** Takes notice of an op's time. Whoever has shown it all of a scan's ops calls `persist`. */
  observe(timestamp: string) {
    const time = Date.parse(timestamp)
    if (time > (this.#mark ?? Number.NEGATIVE_INFINITY) && time < END_OF_TIME) this.#mark = time
  }

  /** Writes only what is new, and doesn't wait for the disk: that would take seconds for a chunk of ops. */
  persist() {
    if (this.#mark === null || this.#mark === this.#kept) return
    replaceFile(this.#path, jsonText({ lastIssued: this.highWaterMark() }), { flush: false })
    this.#kept = this.#mark
  }

  highWaterMark() {
    return this.#mark === null ? null : formatSyncTimestamp(new Date(this.#mark))
  }
}
