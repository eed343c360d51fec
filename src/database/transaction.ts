import type { WritableIndex } from './access.ts'

/**
 * All of the work is stored, or none. The outermost transaction takes the write lock at its start: a read that turns
 * into a write fails at once, whatever the busy timeout, when another process wrote in between. Inside a caller's
 * transaction it becomes a savepoint.
 */
export const withTransaction = <T>(index: WritableIndex, work: () => T): T =>
  index.transaction(work).immediate()
