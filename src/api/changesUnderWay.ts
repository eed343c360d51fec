import type { Server } from 'node:http'
import { setTimeout } from 'node:timers/promises'

/** A page sends its last changes while it's left, so they may come a moment after it is gone. */
const STILL_COMING_MS = 250
const LOOK_AGAIN_MS = 10

const READING_METHODS = ['GET', 'HEAD', 'OPTIONS']

/** Answers a function that waits until every change that was sent has its answer, but no longer than it's told. */
export function followChanges(server: Server) {
  let underWay = 0
  let lastAt = 0
  server.on('request', ({ method = 'GET' }, response) => {
    if (READING_METHODS.includes(method)) return
    underWay++
    response.once('close', () => {
      underWay--
      lastAt = performance.now()
    })
  })
  return async (timeoutMs: number) => {
    const askedAt = performance.now()
    const isQuiet = () => underWay === 0 && performance.now() - Math.max(lastAt, askedAt) >= STILL_COMING_MS
    while (!isQuiet() && performance.now() - askedAt < timeoutMs) await setTimeout(LOOK_AGAIN_MS)
  }
}
