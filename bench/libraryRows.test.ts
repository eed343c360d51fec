/*
 * Guards how the lookups in LIBRARY_ROWS split up their ids, by counting the statements that
 * SQLite runs for each of them.
 */
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, test } from 'vitest'
import { openWorkbenchIndex } from '../src/database/open.ts'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { fillIndex } from './filledIndex.ts'
import { LIBRARY_ROWS } from './libraryRows.ts'

test('the rows of a whole library take one statement by 400 recordings, and none for no recordings', () =>
  withTempFolder('library-rows-', (folder) => {
    const path = join(folder, 'index.sqlite')
    const index = openWorkbenchIndex(path)
    // Two full batches of 400 and one id left over, hence the three statements below. With 800 ids
    // a lost remainder would go unnoticed.
    const ids = fillIndex(index, 801)
    index.close()

    let statements = 0
    // A second connection, since the counting callback has to be given when a database is opened.
    const counted = new Database(path, { verbose: () => statements++ })
    for (const [table, read] of Object.entries(LIBRARY_ROWS)) {
      statements = 0
      expect(read(counted, []).size, table).toBe(0)
      expect(statements, table).toBe(0)
      expect([...read(counted, ids).keys()].sort(), table).toEqual(ids)
      expect(statements, table).toBe(3)
    }
    counted.close()
  }))
