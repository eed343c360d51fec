import type { IncomingMessage } from 'node:http'
import { setImmediate, setTimeout } from 'node:timers/promises'
import { isBeingWritten } from '../database/isBeingWritten.ts'
import { WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import { readAhead } from './bodies.ts'

const PATIENCE_MS = 5000
const LOOK_AGAIN_MS = 20

/**
 * Where changes wait while another process writes to the library index. SQLite's own waiting would hold up all that this
 * process does, the sound that's playing included.
 */
export class IndexQueue {
  #waiting: { go: () => void; until: number }[] = []
  #isMoving = false
  #isClosed = false

  /** Resolves once the index is free, or has been taken for so long that SQLite may as well say so. */
  async wait(request?: IncomingMessage) {
    if (this.#isClosed || (!this.#isMoving && !isBeingWritten(WORKBENCH_INDEX_DB_PATH))) return
    // A client that leaves would take along what it sent.
    if (request) readAhead(request)
    const until = performance.now() + PATIENCE_MS
    const turn = new Promise<void>((go) => this.#waiting.push({ go, until }))
    if (!this.#isMoving) void this.#move()
    await turn
  }

  /** For a server that is to end: what was sent is done now, whatever it holds up. */
  close() {
    this.#isClosed = true
    for (const { go } of this.#waiting.splice(0)) go()
  }

  async #move() {
    this.#isMoving = true
    // In the order in which they came, and each as if it had only just come: the index may be taken again in between.
    for (let first = this.#waiting[0]; first; first = this.#waiting[0]) {
      while (performance.now() < first.until && isBeingWritten(WORKBENCH_INDEX_DB_PATH)) {
        await setTimeout(LOOK_AGAIN_MS)
      }
      this.#waiting.shift()?.go()
      await setImmediate()
    }
    this.#isMoving = false
  }
}
