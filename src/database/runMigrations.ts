import type { ReadableIndex, WritableIndex } from './access.ts'
import { MIGRATIONS } from './migrations.ts'
import { withTransaction } from './transaction.ts'

export const getUserVersion = (index: ReadableIndex) =>
  index.prepare<[], number>('PRAGMA user_version').pluck().get() ?? 0

/** The number goes into the statement as it is, since the pragma takes no parameter: never pass on outside input. */
export function setUserVersion(index: WritableIndex, version: number) {
  index.exec(`PRAGMA user_version = ${version}`)
}

/** All of the steps an index lacks, or none of them. */
export function runPendingMigrations(index: WritableIndex) {
  withTransaction(index, () => {
    // Read under the write lock: another process may just have upgraded the index.
    const version = getUserVersion(index)
    for (const step of MIGRATIONS) {
      if (step.version <= version) continue
      step.up(index)
      setUserVersion(index, step.version)
    }
  })
}
