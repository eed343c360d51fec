/*
 * Times opening and closing an index that exists already, against the bare SQLite calls for the
 * same.
 */
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { openWorkbenchIndex } from '../src/database/open.ts'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { fastestInTurns } from './inTurns.ts'

export default [
  {
    name: 'opening the index and closing it again',
    limitName: 'a bare SQLite open with the same pragmas',
    aim: 2,
    run: () =>
      withTempFolder('bench-open-index-', (folder) => {
        const path = join(folder, 'index.sqlite')
        // Creates the file beforehand, so that no round pays for making it.
        openWorkbenchIndex(path).close()
        return fastestInTurns(300, {
          ours: () => openWorkbenchIndex(path).close(),
          limit: () => {
            const index = new Database(path)
            // Except for the WAL mode, which stays with the file, these settings last only as long
            // as the connection, so each open has to make them again.
            index.pragma('journal_mode = WAL')
            index.pragma('synchronous = FULL')
            index.pragma('busy_timeout = 5000')
            index.pragma('foreign_keys = ON')
            index.close()
          },
        })
      }),
  },
]
