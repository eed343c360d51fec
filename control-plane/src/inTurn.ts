import { Refusal } from './refusal.ts'

interface Queue {
  last: Promise<unknown>
  /** Of the works that haven't ended. */
  length: number
}

const queues = new Map<string, Queue>()

/** Runs the work of one name one after the other, in the order in which it was asked for. `most` of them wait at a time. */
export async function inTurn<T>(name: string, work: () => Promise<T>, most = Number.POSITIVE_INFINITY) {
  const queue = queues.get(name) ?? { last: Promise.resolve(), length: 0 }
  if (queue.length >= most) throw new Refusal(429, 'Too many ask for this at once. Try again later.')
  queues.set(name, queue)
  queue.length++
  const turn = queue.last.then(work, work)
  queue.last = turn
  try {
    return await turn
  } finally {
    queue.length--
    if (queue.length === 0) queues.delete(name)
  }
}
