import { expect, test } from 'vitest'
import { madeUpSource, recordingOf } from '../../test/apiServer.ts'
import { Library } from './library.ts'

/** A library that counts how often its sources are asked. */
function countedLibrary(recordings = ['memo-10', 'memo-1', 'memo-2'].map((id) => recordingOf(id))) {
  let asked = 0
  const { source, description } = madeUpSource(recordings)
  const listRecordings = source.listRecordings.bind(source)
  source.listRecordings = (options) => {
    asked += 1
    return listRecordings(options)
  }
  return { library: new Library(() => ({ source, description })), recordings, asked: () => asked }
}

test('an id is found whole before any that begin with it', async () => {
  const { library } = countedLibrary()
  const idOf = async (id: string) => (await library.find(id))?.sourceId
  expect([await idOf('memo-1'), await idOf('memo'), await idOf('memo-2'), await idOf('song')]).toEqual([
    'memo-1',
    'memo-10',
    'memo-2',
    undefined,
  ])
  expect(await library.findWhole('memo')).toBeNull()
})

test('the sources are asked only for a recording that the last listing did not have', async () => {
  const { library, recordings, asked } = countedLibrary()
  await library.list()
  for (const { sourceId } of recordings) await library.findWhole(sourceId)
  expect(asked()).toBe(1)
  recordings.push(recordingOf('memo-3'))
  expect(await library.findWhole('memo-3')).toMatchObject({ sourceId: 'memo-3' })
  expect(asked()).toBe(2)
})

test('a source that appears while the library is in use takes part from the next listing on', async () => {
  let built = { ...madeUpSource([]), description: 'nothing' }
  const library = new Library(() => built)
  expect((await library.list()).records).toEqual([])
  built = { ...madeUpSource([recordingOf('memo-1')]), description: 'a store' }
  expect((await library.list()).records).toHaveLength(1)
})

test('a listing keeps its number while it tells the same', async () => {
  const bytes = () => ({ rawMetadata: { ZTITLE: 'Quay', ZDIGEST: Buffer.from([1, 2]) } })
  const recordings = [recordingOf('memo-1', bytes())]
  const { library } = countedLibrary(recordings)
  const { revision } = await library.list()
  recordings[0] = recordingOf('memo-1', bytes())
  expect((await library.list()).revision).toBe(revision)
  recordings[0] = recordingOf('memo-1', { rawMetadata: { ZTITLE: 'Quay', ZDIGEST: Buffer.from([1, 3]) } })
  expect((await library.list()).revision).not.toBe(revision)
})
