import type { ReadableIndex, WritableIndex } from './access.ts'

/**
 * All of the work is stored, or none. The outermost transaction takes the write lock at its start: a read that turns
 * into a write fails at once, whatever the busy timeout, when another process wrote in between. Inside a caller's
 * transaction it becomes a savepoint.
 */
export const withTransaction = <T>(index: WritableIndex, work: () => T): T =>
  index.transaction(work).immediate()

/** Another number than before once any other connection has written. */
const writesByOthers = (index: ReadableIndex) =>
  index.prepare<[], number>('PRAGMA data_version').pluck().get()

/**
 * Stores what follows from much that is read first. Reading a large library takes a while, in which the user's own changes
 * mustn't have to wait, so it's read again in the transaction only if somebody has written meanwhile.
 */
export function readThenWrite<Known, T>(
  index: WritableIndex,
  read: () => Known,
  write: (known: Known) => T,
): T {
  // Asked first, so that nothing written while the rest is read goes unnoticed.
  const before = writesByOthers(index)
  const known = read()
  return withTransaction(index, () => write(writesByOthers(index) === before ? known : read()))
}
