import { TAKE_CHUNK_MAX_BYTES, type TakeRefusal } from '#shared/takes.ts'
import type { TakeUploadAnswer } from '../../data/api/takes.ts'
import { sleep } from '../../lib/sleep.ts'

const MAX_SEND_BYTES = TAKE_CHUNK_MAX_BYTES / 2
const RETRY_DELAY_MS = 500
const FLUSH_ATTEMPTS = 8

/** Why nothing more may be sent: the server refuses it, or no longer has the take open where this window stands. */
export type UploadEnd = TakeRefusal | 'gone'

type Send = (offset: number, body: Uint8Array<ArrayBuffer>) => Promise<TakeUploadAnswer>

/** Sends a take's samples in order, and keeps each until the server says that it has it. */
export class TakeUploader {
  readonly #send: Send
  readonly #onGone: (end: UploadEnd) => void
  readonly #sleep: typeof sleep
  /** What isn't confirmed yet, from the first unconfirmed byte on. */
  #pending: Uint8Array<ArrayBuffer>[] = []
  #pendingBytes = 0
  #acked = 0
  #pumping: Promise<void> | null = null
  #end: UploadEnd | null = null

  constructor(send: Send, onGone: (end: UploadEnd) => void, wait = sleep) {
    this.#send = send
    this.#onGone = onGone
    this.#sleep = wait
  }

  get confirmedBytes() {
    return this.#acked
  }

  get unconfirmedBytes() {
    return this.#pendingBytes
  }

  /** Why it's over, if it is. */
  get end() {
    return this.#end
  }

  push({ buffer, byteOffset, byteLength }: Float32Array<ArrayBuffer>) {
    if (this.#end || !byteLength) return
    this.#pending.push(new Uint8Array(buffer.slice(byteOffset, byteOffset + byteLength)))
    this.#pendingBytes += byteLength
    void this.#pump()
  }

  /** Sends what is left. Gives up when the server can't be reached for some seconds. */
  async flush(attempts = FLUSH_ATTEMPTS) {
    for (let attempt = 0; attempt < attempts && this.#pendingBytes > 0; attempt++) await this.#pump()
  }

  /** One request at a time: whatever comes meanwhile goes together with the next one. */
  #pump() {
    this.#pumping ??= this.#run().finally(() => {
      this.#pumping = null
    })
    return this.#pumping
  }

  async #run() {
    while (this.#pendingBytes > 0) {
      let answer: TakeUploadAnswer
      try {
        answer = await this.#send(this.#acked, this.#nextBody())
      } catch {
        // The next push or flush sends it again.
        return this.#sleep(RETRY_DELAY_MS)
      }
      if (answer.kind === 'refused') return this.#giveUp(answer.code)
      const confirmed = answer.kind === 'gone' ? -1 : answer.written - this.#acked
      if (confirmed < 0 || confirmed > this.#pendingBytes) return this.#giveUp('gone')
      this.#drop(confirmed)
    }
  }

  #giveUp(end: UploadEnd) {
    this.#end = end
    this.#pending = []
    this.#pendingBytes = 0
    this.#onGone(end)
  }

  #nextBody() {
    const body = new Uint8Array(Math.min(MAX_SEND_BYTES, this.#pendingBytes))
    let filled = 0
    for (const piece of this.#pending) {
      if (filled === body.length) break
      const part = piece.subarray(0, body.length - filled)
      body.set(part, filled)
      filled += part.length
    }
    return body
  }

  #drop(bytes: number) {
    this.#acked += bytes
    this.#pendingBytes -= bytes
    let left = bytes
    let whole = 0
    while (left > 0 && left >= (this.#pending[whole]?.length ?? 0)) {
      left -= this.#pending[whole]?.length ?? 0
      whole += 1
    }
    this.#pending.splice(0, whole)
    const [first] = this.#pending
    if (first && left > 0) this.#pending[0] = first.subarray(left)
  }
}
