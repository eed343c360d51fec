import { Worker } from 'node:worker_threads'
import { takeTurns } from './takeTurns.ts'

/**
 * Work that takes seconds, done one at a time in a thread of its own while the app goes on. The thread is given its question
 * as `workerData`, posts its answer and ends.
 */
export function threadWork<Question, Answer>(thread: URL) {
  const inTurn = takeTurns()
  let underWay = 0

  const work = (question: Question) =>
    new Promise<Answer>((resolve, reject) => {
      const worker = new Worker(thread, { workerData: question })
      worker.once('message', resolve)
      worker.once('error', reject)
      worker.once('exit', (code) => reject(new Error(`The thread stopped (code ${code})`)))
    })

  return {
    ask(question: Question) {
      underWay++
      return inTurn(() => work(question)).finally(() => underWay--)
    },
    /** The thread writes what it found when it ends, whatever became of the library meanwhile. */
    isUnderWay: () => underWay > 0,
  }
}
