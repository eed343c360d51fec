import type { Database } from 'better-sqlite3'
import { WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import { openWorkbenchIndex } from './open.ts'

/** Lends the user's library index to some work. Whoever works on it gets this handed down and opens nothing itself. */
export type WithIndex = <T>(work: (index: Database) => T) => T

/**
 * Opens the index, works and closes it again, also after work that waits. Nothing may wait for sound or for a model while
 * it's open.
 */
export const withIndexAt =
  (dbPath: string): WithIndex =>
  <T>(work: (index: Database) => T) => {
    const index = openWorkbenchIndex(dbPath)
    let answer: T
    try {
      answer = work(index)
    } catch (error) {
      index.close()
      throw error
    }
    if (answer instanceof Promise) return answer.finally(() => index.close()) as T
    index.close()
    return answer
  }

export const withIndex = withIndexAt(WORKBENCH_INDEX_DB_PATH)
