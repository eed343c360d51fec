/*
 * Tests how a library finds recordings, when it asks its sources again, and which recordings stay
 * once there are too many. The lookup tests keep the array behind a made-up source and change it
 * between two listings, so the same library meets sources that tell something new. The limit is
 * tested apart from that, by calling `withoutOldest` on an index that a table of changes has
 * filled. The keys of that table are the ids of old recordings and also the expected result, so a
 * new entry is tested without touching the test.
 */
import { expect, test } from 'vitest'
import { madeUpSource, recordingOf } from '../../test/apiServer.ts'
import { openTestIndex } from '../../test/testIndex.ts'
import type { WritableIndex } from '../database/access.ts'
import { addAppleNoteLink } from '../database/appleNoteLinks.ts'
import { upsertAppleNote } from '../database/appleNotes.ts'
import { type RecordingLabelsPatch, setRecordingLabels } from '../database/labels.ts'
import { writeRecordingEffects } from '../database/recordingEffects.ts'
import { setRecordingState } from '../database/recordingState.ts'
import { saveText } from '../database/savedTexts.ts'
import { insertSnippet } from '../database/snippets.ts'
import { createSongGroups } from '../database/songGroups.ts'
import { registerTake } from '../database/takes.ts'
import { updateUserTitle } from '../database/titleSuggestions.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { LIBRARY_LIMIT, Library, withoutOldest } from './library.ts'

/** A library that counts how often its sources are asked. */
function countedLibrary(recordings = ['memo-10', 'memo-1', 'memo-2'].map((id) => recordingOf(id))) {
  let asked = 0
  const { source, description } = madeUpSource(recordings)
  // Taken before the method is replaced, or the wrapper below would call itself without end.
  // Bound, because it is called without its object.
  const listRecordings = source.listRecordings.bind(source)
  source.listRecordings = (options) => {
    asked += 1
    return listRecordings(options)
  }
  // The builder hands out one source under one description, so building it anew at each listing
  // neither swaps the source nor counts as asking it.
  return { library: new Library(() => ({ source, description })), recordings, asked: () => asked }
}

test('an id is found whole before any that begin with it', async () => {
  const { library } = countedLibrary()
  const idOf = async (id: string) => (await library.find(id))?.sourceId
  // `memo-10` is listed first and also begins with `memo-1`, so a search by beginning alone would
  // answer the first question with it. For `memo`, which is no whole id, that first match is the
  // right answer.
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
  // These lookups are answered from the map of the listing above, so the count stays at 1.
  for (const { sourceId } of recordings) await library.findWhole(sourceId)
  expect(asked()).toBe(1)
  // The source reads this same array, but the library's last listing lacks the new id. The lookup
  // therefore lists once more, which makes 2.
  recordings.push(recordingOf('memo-3'))
  expect(await library.findWhole('memo-3')).toMatchObject({ sourceId: 'memo-3' })
  expect(asked()).toBe(2)
})

test('a source that appears while the library is in use takes part from the next listing on', async () => {
  let built = { ...madeUpSource([]), description: 'nothing' }
  const library = new Library(() => built)
  expect((await library.list()).records).toEqual([])
  // The description has to change along with the source. `list` compares descriptions alone, so
  // under the old one it would go on asking the empty source.
  built = { ...madeUpSource([recordingOf('memo-1')]), description: 'a store' }
  expect((await library.list()).records).toHaveLength(1)
})

test('a listing keeps its number while it tells the same', async () => {
  // Makes a new object and a new buffer at each call, so two records can be found equal by their
  // bytes but not by identity.
  const bytes = () => ({ rawMetadata: { ZTITLE: 'Quay', ZDIGEST: Buffer.from([1, 2]) } })
  const recordings = [recordingOf('memo-1', bytes())]
  const { library } = countedLibrary(recordings)
  const { revision } = await library.list()
  recordings[0] = recordingOf('memo-1', bytes())
  expect((await library.list()).revision).toBe(revision)
  // One byte differs, 3 for 2, in a buffer of the same length. That is enough for a new listing
  // with the next number.
  recordings[0] = recordingOf('memo-1', { rawMetadata: { ZTITLE: 'Quay', ZDIGEST: Buffer.from([1, 3]) } })
  expect((await library.list()).revision).not.toBe(revision)
})

/**
 * Gives label changes the same shape as the other entries of the table: a function of index and
 * id.
 */
const labelled =
  (labels: Omit<RecordingLabelsPatch, 'sourceId'>) => (index: WritableIndex, sourceId: string) =>
    setRecordingLabels(index, [{ sourceId, ...labels }])

/** What was done with an old recording, by its id. */
const STAYING: Record<string, (index: WritableIndex, id: string) => unknown> = {
  kept: labelled({ tags: ['Keepers'] }),
  held: labelled({ tags: ['sung', 'hold'] }),
  tagged: labelled({ tags: ['Finish This', 'sung'] }),
  noted: labelled({ note: 'Try in D' }),
  trimmed: labelled({ trimStartSeconds: 2 }),
  titled: (index, id) => updateUserTitle(index, id, 'Harbour', null),
  written: (index, id) => updateUserTranscript(index, id, [{ t: 0, text: 'Low tide' }]),
  // The old recording is the one that the take was made from. The take's own id is an entry
  // further down.
  sungAgain: (index, id) =>
    registerTake(index, { sourceId: 'take:1', recordedFromSourceId: id, recordedAt: '2026-01-01' }),
  heardAnew: (index, id) => saveText(index, id, 'Low tide', [{ t: 0, text: 'Low tide' }]),
  equalized: (index, id) => writeRecordingEffects(index, { [id]: { reverb: 0.5 } }),
  clipped: (index, id) =>
    insertSnippet(index, {
      sourceId: 'snip:1',
      parentSourceId: id,
      parentTitle: null,
      parentRecordedAt: null,
      startSeconds: 1,
      endSeconds: 2,
    }),
  linked(index, id) {
    const note = { noteId: 'note', title: null, bodyText: 'Low tide', folder: 'iCloud / Songs' }
    upsertAppleNote(index, { ...note, createdAt: null, modifiedAt: null, syncedAt: '2026-01-01' })
    addAppleNoteLink(index, { noteId: 'note', targetKind: 'recording', targetId: id })
  },
  ofOneSong: (index, id) =>
    createSongGroups(index, [
      {
        id: 'song',
        name: 'Low tide',
        status: 'confirmed',
        members: [{ sourceId: id, similarity: null, addedBy: 'user' }],
      },
    ]),
  // Stays because it is put away, and for the same reason takes none of the places among the
  // newest.
  archived: (index, id) => setRecordingState(index, id, 'trashed'),
  'take:1': () => {},
  // Nothing is written for this one. It stays because the test passes its id in the set of placed
  // ones.
  asked: () => {},
}

test('of a library without end the newest stay, and whatever the user did something with', () => {
  const index = openTestIndex()
  // Exactly as many as the limit, so every place is taken and an older recording needs another
  // reason to stay.
  const newest = Array.from({ length: LIBRARY_LIMIT }, (_, at) => recordingOf(`memo-${at}`))
  // Those in the table are from 2009, so `heard` and `left` from 2010 come before them when a
  // place gets free. Without a date, a recording sorts behind them all.
  const olds = [...Object.keys(STAYING), 'heard', 'left', 'undated'].map((id) =>
    recordingOf(id, { recordedAt: id === 'undated' ? null : `${id in STAYING ? 2009 : 2010}-05-01` }),
  )
  for (const [id, change] of Object.entries(STAYING)) change(index, id)
  // Neither these two tags nor a blank note hold a recording: `heard` is missing from the first
  // result below.
  labelled({ tags: ['sung', 'guitar'], note: ' ' })(index, 'heard')
  // The set is made anew for each call, since `withoutOldest` adds ids to the one it is given.
  const idsOf = () =>
    withoutOldest(index, [...olds, ...newest], new Set(['asked'])).map(({ sourceId }) => sourceId)
  const newestIds = newest.map(({ sourceId }) => sourceId)
  // The result keeps the order of the input, so the old ones stand first although they are older.
  expect(idsOf()).toEqual([...Object.keys(STAYING), ...newestIds])

  // What is put away makes room for the next.
  setRecordingState(index, 'memo-7', 'trashed')
  setRecordingState(index, 'memo-8', 'deleted')
  // Two of the 5000 give up their places but stay in the result. The 4998 left are joined by the
  // next two by date, `heard` and `left`, while `undated` is still out.
  expect(idsOf().filter((id) => !(id in STAYING))).toEqual(['heard', 'left', ...newestIds])
})
