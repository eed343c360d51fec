import { readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { openWorkbenchIndex } from '../src/database/open.ts'
import { updateUserTitle } from '../src/database/titleSuggestions.ts'
import { withTransaction } from '../src/database/transaction.ts'

/** An index whose latest changes a crash left in the log beside it, and an older copy of it. */
export function makeCrashedIndex(path: string) {
  const retitle = (title: string, from: number, to: number) => {
    const index = openWorkbenchIndex(path)
    withTransaction(index, () => {
      for (let at = from; at < to; at++)
        updateUserTitle(index, `memo-${at}`, `${title} ${'la '.repeat(at % 99)}`)
    })
    return index
  }
  const log = `${path}-wal`
  retitle('Old', 0, 300).close()
  const backup = readFileSync(path)
  retitle('Later', 0, 2000).close()
  const crashed = retitle('Last', 900, 1000)
  const later = readFileSync(path)
  const changes = readFileSync(log)
  crashed.close()
  return {
    backup,
    later,
    changes,
    /** Puts one of them beside the log. */
    putBack(main: Buffer) {
      writeFileSync(log, changes)
      writeFileSync(path, main)
      // Its time must be past that of the log.
      utimesSync(log, 1, 1)
    },
  }
}
