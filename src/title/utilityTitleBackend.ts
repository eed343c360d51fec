import { APP_DISPLAY_NAME } from '../app/product.ts'
import type { HelperProcess } from '../runtime/forkHelper.ts'
import { startTimer } from '../runtime/startTimer.ts'
import {
  type LocalJsonReply,
  type LocalTitleBackend,
  type LocalTitleResult,
  LocalTitleUnavailableError,
  type TitleModelRequest,
} from './titleBackend.ts'
import { isTitleWorkerMessage, receivedError, type TitleWorkerOrder } from './titleWorkerProtocol.ts'

interface UtilityTitleOptions {
  fork: () => HelperProcess
  /** Told when a process ended that nobody had asked to. */
  onCrash?: (code: number, failedRequests: number) => void
  /** A process that doesn't end by itself is killed after this time. */
  unloadTimeoutMs?: number
}

interface WaitingRequest {
  resolve: (result: unknown) => void
  reject: (error: Error) => void
}

/** A process with the requests it holds. */
interface Started {
  child: HelperProcess
  waiting: Map<number, WaitingRequest>
  gone: Promise<void>
}

/** Far more than a title takes on the slowest Mac, with those before it. */
const PATIENCE_MS = 10 * 60_000

/** A model that ends its process at once would do so with every take. */
const RESTARTS_ALLOWED = 1

/** Runs the model in a process of its own, which starts with the first request and ends with `unload`. */
export function createUtilityTitleBackend({
  fork,
  onCrash,
  unloadTimeoutMs = 10_000,
}: UtilityTitleOptions): LocalTitleBackend {
  let current: Started | null = null
  /** Settles when the process that was told to end is gone. Until then its model fills the memory. */
  let retiring: Promise<void> | null = null
  let lastId = 0
  /** In a row, without an answer between them. */
  let crashes = 0

  function start(): Started {
    const child = fork()
    const waiting: Started['waiting'] = new Map()
    child.on('message', (message) => {
      if (!isTitleWorkerMessage(message) || message.type === 'unloaded') return
      const request = waiting.get(message.id)
      if (!request) return
      if (message.type === 'error') return request.reject(receivedError(message.error))
      crashes = 0
      request.resolve(message.result)
    })
    const gone = new Promise<void>((resolve) => {
      child.on('exit', (code) => {
        const reason = `The title process stopped (code ${code}); this take will be titled later.`
        for (const { reject } of waiting.values()) {
          reject(new LocalTitleUnavailableError('worker-failed', reason))
        }
        if (current?.child === child) {
          current = null
          crashes++
          onCrash?.(code, waiting.size)
        }
        resolve()
      })
    })
    return { child, waiting, gone }
  }

  async function answer(type: 'title' | 'ask', request: TitleModelRequest, signal?: AbortSignal) {
    while (retiring) await retiring
    signal?.throwIfAborted()
    if (!current && crashes > RESTARTS_ALLOWED) {
      const reason = `The title process keeps stopping; titles are off until ${APP_DISPLAY_NAME} restarts.`
      throw new LocalTitleUnavailableError('worker-failed', reason)
    }
    current ??= start()
    const { child, waiting } = current
    const id = ++lastId
    const send = (order: TitleWorkerOrder) => child.postMessage(order)
    const abort = () => send({ type: 'abort', id })
    signal?.addEventListener('abort', abort)
    const stopTimer = startTimer(PATIENCE_MS, () => child.kill())
    try {
      return await new Promise((resolve, reject) => {
        waiting.set(id, { resolve, reject })
        send({ type, id, request })
      })
    } finally {
      stopTimer()
      waiting.delete(id)
      signal?.removeEventListener('abort', abort)
    }
  }

  return {
    title: (request, signal) => answer('title', request, signal) as Promise<LocalTitleResult>,
    ask: (request, signal) => answer('ask', request, signal) as Promise<LocalJsonReply>,
    unload() {
      if (retiring || !current) return retiring ?? Promise.resolve()
      const { child, gone } = current
      current = null
      const timer = setTimeout(() => child.kill(), unloadTimeoutMs)
      retiring = gone.then(() => {
        clearTimeout(timer)
        retiring = null
      })
      child.postMessage({ type: 'unload' } satisfies TitleWorkerOrder)
      return retiring
    },
  }
}
