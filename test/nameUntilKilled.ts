import { writeSync } from 'node:fs'
import { Worker } from 'node:worker_threads'
import { between, seededRandom } from '../scripts/sample-library/random.ts'
import { writeTitleToSyncedStore } from '../src/voice-memos/renaming/writeBack.ts'

/** From a thread of its own, so that the end may also come while SQLite writes. */
const KILLER = `import('node:worker_threads').then(({ workerData }) => {
  setTimeout(() => process.kill(process.pid, 'SIGKILL'), workerData)
})`

/** Names recordings one after the other, and tells each on its error output, first what it begins and then what is done. */
export async function nameUntilKilled(recordings: number, seed: number) {
  const random = seededRandom(seed, 0)
  for (let count = 0; ; count++) {
    if (count === 1) new Worker(KILLER, { eval: true, workerData: between(random, 0, 60) })
    const sourceId = `memo-${Math.floor(between(random, 0, recordings))}`
    const title = `${seed} ${count}`
    writeSync(2, `begun ${sourceId} ${title}\n`)
    await writeTitleToSyncedStore({ sourceId, title, skipAppCheck: true })
    writeSync(2, `done ${sourceId} ${title}\n`)
  }
}
