/*
 * Checks two promises of the library list: its number of queries doesn't grow with the recordings,
 * and writing it as JSON leaves room for other work.
 */
import { setImmediate } from 'node:timers/promises'
import Database from 'better-sqlite3'
import { expect, test } from 'vitest'
import { recordingOf } from '../../test/apiServer.ts'
import { openTestIndex } from '../../test/testIndex.ts'
import { libraryJson, listLibrary } from './listLibrary.ts'

test('the window gets 300 recordings for as many queries as one', async () => {
  let queries = 0
  // Opened a second time by its file name, since only a connection made with `verbose` reports its
  // statements to the counter.
  const index = new Database(openTestIndex().name, { verbose: () => queries++ })
  const queriesFor = async (count: number) => {
    queries = 0
    const records = Array.from({ length: count }, (_, at) => recordingOf(`memo-${at}`))
    const json = await libraryJson({ source: 'synced-store', ...listLibrary(index, records, count) })
    expect(JSON.parse(json.toString()).recordings).toHaveLength(count)
    return queries
  }
  expect(await queriesFor(300)).toBe(await queriesFor(1))
  // Guards the comparison above, which would also hold if nothing were ever counted.
  expect(await queriesFor(0)).toBeGreaterThan(0)
  index.close()
})

test('others get their turn while a large library is listed', async () => {
  const records = Array.from({ length: 300 }, (_, at) => recordingOf(`memo-${at}`))
  let isListed = false
  const listing = libraryJson({ source: 'synced-store', ...listLibrary(openTestIndex(), records, 300) })
  void listing.then(() => {
    isListed = true
  })
  // 300 recordings make libraryJson pause six times, so after one turn it can't be done.
  await setImmediate()
  expect(isListed).toBe(false)
  await listing
})
