import { Worker } from 'node:worker_threads'

const THREAD = new URL('./backupIndexThread.js', import.meta.url)

/** Copies an index while others work with it. That takes some tenths of a second, so it's done in a thread of its own. */
export const backupIndex = (dbPath: string, copy: string) =>
  new Promise<void>((resolve, reject) => {
    const thread = new Worker(THREAD, { workerData: { dbPath, copy } })
    thread.once('error', reject)
    thread.once('exit', (code) => {
      if (code === 0) resolve()
      else reject(new Error(`The copying stopped (code ${code})`))
    })
  })
