/*
 * Pairs commands sent to Chromium with their answers by number, and passes on what it tells
 * unasked as events. `send` leaves a promise in the map under a new number, `#take` settles it,
 * and `end` rejects whatever is still open. Events of the browser and of its pages arrive on the
 * same emitter, without their session.
 */
import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'

export interface ChromiumEvents {
  'Target.targetCreated': [{ targetInfo: { targetId: string; type: string; openerId?: string } }]
  'Target.targetDestroyed': [{ targetId: string }]
  'Page.loadEventFired': [object]
  /** The page wants a new window. */
  'Page.windowOpen': [{ url: string }]
  /** A script of ours has something to tell. */
  'Runtime.bindingCalled': [{ payload: string }]
}

interface PipeMessage {
  id?: number
  result?: unknown
  error?: { message: string }
  method?: keyof ChromiumEvents
  params?: never
}

interface Waiting {
  resolve: (result: unknown) => void
  reject: (error: Error) => void
}

/** Chromium's DevTools protocol over two pipes: JSON texts, each followed by a zero byte. */
export class ChromiumPipe {
  readonly events = new EventEmitter<ChromiumEvents>()
  readonly #commands: Writable
  readonly #waiting = new Map<number, Waiting>()
  #lastId = 0
  #ended: Error | null = null

  constructor(commands: Writable, answers: Readable) {
    this.#commands = commands
    // That Chromium is gone is told by its process.
    commands.on('error', () => {})
    // A chunk may stop anywhere: `{…}\0{"id"` gives one whole message and keeps `{"id"` for the
    // next chunk. After a final zero byte the rest is empty.
    let rest = ''
    answers.setEncoding('utf8').on('data', (chunk: string) => {
      const messages = `${rest}${chunk}`.split('\0')
      rest = messages.pop() ?? ''
      for (const message of messages) this.#take(JSON.parse(message))
    })
  }

  /**
   * Without a session the field drops out of the JSON, and the command goes to the browser itself.
   */
  send<Result>(method: string, params: object = {}, sessionId?: string) {
    return new Promise<Result>((resolve, reject) => {
      if (this.#ended) return reject(this.#ended)
      this.#lastId += 1
      this.#waiting.set(this.#lastId, { resolve: (result) => resolve(result as Result), reject })
      this.#commands.write(`${JSON.stringify({ id: this.#lastId, method, params, sessionId })}\0`)
    })
  }

  /** Nothing more will be answered. */
  end(reason: Error) {
    // Kept, so that later commands are refused at once instead of waiting for good.
    this.#ended = reason
    for (const { reject } of this.#waiting.values()) reject(reason)
    this.#waiting.clear()
  }

  #take({ id, result, error, method, params }: PipeMessage) {
    // Only events have a method; anything else is an answer.
    if (method) return void this.events.emit(method, ...([params] as never))
    // Numbers start at 1, so an answer without one finds nobody at 0.
    const waiting = this.#waiting.get(id ?? 0)
    this.#waiting.delete(id ?? 0)
    if (error) waiting?.reject(new Error(error.message))
    else waiting?.resolve(result)
  }
}
