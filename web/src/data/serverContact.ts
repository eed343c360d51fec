import { poll } from '../lib/poll.ts'
import { followUse, pauseInUse } from '../lib/windowUse.ts'

/** Whether the server that this page came from answers. For some seconds after a loss it's `back`. */
export type ServerContact = 'there' | 'lost' | 'back'

const ASK_AGAIN_MS = 1000
/** How long the window says that it's back. */
const BACK_MS = 8000
/** After this long without any answer the window makes sure, while somebody uses it. */
const SILENCE_MS = 2000
/** Even a busy server answers long before. One that hangs takes what is changed meanwhile with it, like one that's gone. */
const PATIENCE_MS = 8000

let contact: ServerContact = 'there'
let heardAt = 0
let timer: ReturnType<typeof setTimeout> | undefined
const listeners = new Set<() => void>()

export const serverContact = () => contact

/** Listens until the answered function is called. */
export function onServerContact(listener: () => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Waits as long as the server is away. */
export const serverThere = () =>
  new Promise<void>((resolve) => {
    const look = () => {
      if (contact === 'lost') return
      stop()
      resolve()
    }
    const stop = onServerContact(look)
    look()
  })

/** What the work answers, or the other answer as soon as the server is away: work may wait for it. */
export const unlessLost = <Answer>(work: Promise<Answer>, otherwise: Answer) =>
  new Promise<Answer>((resolve, reject) => {
    const look = () => {
      if (contact === 'lost') resolve(otherwise)
    }
    const stop = onServerContact(look)
    void work.then(resolve, reject).finally(stop)
    // Work that needs no server is done by then.
    setTimeout(look)
  })

function change(next: ServerContact, after: () => void, delayMs: number) {
  contact = next
  clearTimeout(timer)
  timer = setTimeout(after, delayMs)
  for (const listener of listeners) listener()
}

const isThere = () => {
  contact = 'there'
  for (const listener of listeners) listener()
}

/** The smallest thing to ask for: any answer will do. */
export const askServer = () =>
  fetch('/api/edition', { signal: AbortSignal.timeout(PATIENCE_MS) }).then(serverAnswered, serverMissed)

/** A request reached nobody. The server is asked until it answers; nothing else need wait for that. */
export function serverMissed() {
  change('lost', askServer, ASK_AGAIN_MS)
}

export function serverAnswered() {
  heardAt = performance.now()
  if (contact === 'lost') change('back', isThere, BACK_MS)
}

/** Notices a loss before what is typed depends on it. Ends when the answered function is called. */
export function watchServer() {
  const pause = () => pauseInUse(SILENCE_MS)
  const stopFollowing = followUse()
  const stopAsking = poll(async () => {
    if (contact !== 'lost' && performance.now() - heardAt >= pause()) await askServer()
  }, pause)
  return () => {
    stopAsking()
    stopFollowing()
  }
}
