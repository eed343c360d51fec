import { Worker } from 'node:worker_threads'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { RegroupResult, refreshSuggestedGroups } from './refresh.ts'

const THREAD = new URL('./refreshThread.js', import.meta.url)

const refreshInThread = (dbPath: string) =>
  new Promise<ReturnType<typeof refreshSuggestedGroups>>((resolve, reject) => {
    const thread = new Worker(THREAD, { workerData: dbPath })
    thread.once('message', resolve)
    thread.once('error', reject)
    thread.once('exit', (code) => reject(new Error(`The grouping stopped (code ${code})`)))
  })

async function refresh(withIndex: WithIndex): Promise<RegroupResult | null> {
  try {
    // Asked for here, where a library that this version mustn't touch is refused.
    const dbPath = withIndex((index) => index.name)
    const { candidates, clusters, ...result } = await refreshInThread(dbPath)
    const { removed, created } = result
    logger.info('grouping.refresh', { candidates, clusters, removed, created })
    return result
  } catch (error) {
    logger.error('grouping.refresh.failed', { message: errorMessage(error) })
    return null
  }
}

let last: Promise<unknown> = Promise.resolve()
let underWay = 0

/** The thread writes what it found when it ends, whatever became of the library meanwhile. */
export const isGroupingLibrary = () => underWay > 0

/**
 * Suggests anew which takes of the library are one song. That takes seconds, so it's done in a thread of its own, once at a
 * time. Null after a failure, which is logged.
 */
export function runRefreshSuggestedGroupsForLibrary(withIndex: WithIndex = libraryIndex) {
  underWay++
  const result = last.then(() => refresh(withIndex)).finally(() => underWay--)
  last = result
  return result
}
