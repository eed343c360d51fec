import Database from 'better-sqlite3'
import { expect, test } from 'vitest'
import { recordingOf } from '../../test/apiServer.ts'
import { openTestIndex } from '../../test/testIndex.ts'
import { libraryJson, listLibrary } from './listLibrary.ts'

test('the window gets 300 recordings for as many queries as one', () => {
  let queries = 0
  const index = new Database(openTestIndex().name, { verbose: () => queries++ })
  const queriesFor = (count: number) => {
    queries = 0
    const records = Array.from({ length: count }, (_, at) => recordingOf(`memo-${at}`))
    const json = libraryJson({ source: 'synced-store', ...listLibrary(index, records, count) })
    expect(JSON.parse(json.toString()).recordings).toHaveLength(count)
    return queries
  }
  expect(queriesFor(300)).toBe(queriesFor(1))
  expect(queriesFor(0)).toBeGreaterThan(0)
  index.close()
})
