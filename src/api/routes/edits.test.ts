/*
 * Sends changes of titles, words, labels and trims to a test server and then looks in the database
 * and the outbox for what came of them. startLibrary hands out the shared tools: put and send make
 * the calls, index opens the server's data, ops lists the news waiting for the phone, and
 * tellPhone empties that list. Much turns on this last step, since an undo can withdraw news that
 * still waits but has to send more once it is out. Preparations that should leave no news run
 * inside withoutOutboxEmission.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Database } from 'better-sqlite3'
import { expect, test, vi } from 'vitest'
import { madeUpSource, openServerIndex, recordingOf, startTestServer } from '../../../test/apiServer.ts'
import { storeSungTake } from '../../../test/sungTake.ts'
import { wavHeader } from '../../audio/floatWav.ts'
import { upsertAnalysis } from '../../database/analyses.ts'
import { getRecordingLabelsByIds, setRecordingLabels } from '../../database/labels.ts'
import { upsertTranscript } from '../../database/machineTranscripts.ts'
import {
  countOutboxOps,
  deleteOutboxOps,
  listOutboxOps,
  withoutOutboxEmission,
} from '../../database/outbox.ts'
import { listSavedTexts } from '../../database/savedTexts.ts'
import { registerTake, setTakeFamilyName } from '../../database/takes.ts'
import { getTitleSuggestion, updateUserTitle } from '../../database/titleSuggestions.ts'
import { getTranscript } from '../../database/transcripts.ts'
import { setTypedWords } from '../../database/typedWords.ts'
import { readWordsBefore } from '../../database/userTranscripts.ts'
import { WORKBENCH_HOME, WORKBENCH_TAKES_DIR } from '../../filesystem/paths.ts'
import { writeTakeSidecar } from '../../takes/sidecar.ts'
import type { VoiceMemoRecord } from '../../voice-memos/types.ts'

const AT = '2026-03-01T20:00:00.000Z'

/**
 * Without a list of recordings the server is started with no options of its own, which the test of
 * a words-only track relies on.
 */
async function startLibrary(recordings?: VoiceMemoRecord[]) {
  const { send } = await startTestServer(recordings && { recordings })
  const index = openServerIndex()
  return {
    index,
    put: (path: string, body?: unknown) => send('PUT', `/api/recordings/${path}`, body),
    send,
    /** What the phone will be told: the type, whose, and its first word of news. */
    ops: () =>
      listOutboxOps(index).map(({ type, sourceId, payload }) => [type, sourceId, Object.values(payload)[0]]),
    // Deleting the waiting entries stands for the phone having fetched them. Whatever ops shows
    // afterwards was added by later calls.
    tellPhone: () =>
      deleteOutboxOps(
        index,
        listOutboxOps(index).map(({ id }) => id),
      ),
  }
}

/**
 * Stores a finished analysis whose evidence names a single component, the given label.
 */
const heard = (index: Database, sourceId: string, contentStyle: string, label: string) =>
  upsertAnalysis(index, {
    sourceId,
    contentStyle,
    confidence: 0.9,
    evidenceJson: JSON.stringify({ components: [{ label, confidence: 0.9, frameFraction: 0.9 }] }),
    description: null,
    analyzerVersion: 'test',
    status: 'ready',
    error: null,
  })

/** A take of "memo", named by its family as long as that is called "Quay". */
const joinQuay = (index: Database, sourceId: string) =>
  withoutOutboxEmission(() => {
    // Nothing of this reaches the outbox, so ops shows just what the tested call caused. The take
    // has to be registered before it is named, because its number is part of the name: take:2
    // becomes "Quay — Take 2".
    const take = { sourceId, recordedFromSourceId: 'memo', recordedAt: AT, familyTitle: 'Quay' }
    const name = `Quay — Take ${registerTake(index, take).takeNumber}`
    updateUserTitle(index, sourceId, name)
    setTakeFamilyName(index, sourceId, name, 'Quay')
  })

test('words that the user typed and then deleted can be put back', async () => {
  const { put, send } = await startLibrary([recordingOf('memo')])
  const segments = [{ t: 0, text: 'The ferry leaves', chords: 'Am' }]
  await put('memo/transcript', { segments })
  await put('memo/transcript', { segments: [] })
  // The second clearing finds no words to keep, so one saved text is expected and not two;
  // toMatchObject also compares the length of an array.
  await put('memo/transcript', { segments: [] })
  expect(await send('GET', '/api/recordings/memo/saved-texts')).toMatchObject({
    body: { texts: [{ n: 1, text: 'The ferry leaves' }] },
  })
  // The chords come back with the words, as the segments are compared whole.
  expect(await send('POST', '/api/recordings/memo/saved-texts/1/restore')).toMatchObject({
    body: { transcript: { segments } },
  })
})

test('a new title goes to the takes that are still called after the old one, and to the phone', async () => {
  const { index, put, ops } = await startLibrary([
    recordingOf('memo', { title: 'Quay' }),
    recordingOf('take:2'),
    recordingOf('take:3'),
  ])
  for (const take of ['take:2', 'take:3']) joinQuay(index, take)

  // From here on take:3 has a name of its own and must not follow the memo.
  await put('take:3/title', { title: 'The slow one' })
  // The title is stored without the spaces around it.
  expect(await put('memo/title', { title: '  Harbour ' })).toEqual({
    status: 200,
    body: {
      id: 'memo',
      title: 'Harbour',
      suggestedTitle: 'Harbour',
      originalTitle: 'Quay',
      userEdited: true,
      phoneSync: { result: 'skipped_disabled' },
    },
  })
  expect(getTitleSuggestion(index, 'take:3')?.suggestedTitle).toBe('The slow one')
  // The order is that of the changes: first the user's own name for take:3, then the memo, then
  // the one take that follows it. There is no second entry for take:3.
  expect(ops()).toEqual([
    ['title.set', 'take:3', 'The slow one'],
    ['title.set', 'memo', 'Harbour'],
    ['title.set', 'take:2', 'Harbour — Take 2'],
  ])
})

test('a title that the user takes back leaves the old name, also to the takes, and is not the user’s own', async () => {
  // The listed title is a bare time, so the name to go back to is the one in the raw metadata,
  // "New Recording 4".
  const { index, put, send, ops, tellPhone } = await startLibrary([
    recordingOf('memo', {
      title: '2026-03-01T20:00:00Z',
      rawMetadata: { ZENCRYPTEDTITLE: 'New Recording 4' },
    }),
    recordingOf('take:2'),
  ])
  joinQuay(index, 'take:2')
  await put('memo/title', { title: 'Harbour' })
  // The caller names the title it means to take back. While the memo is called "Harbour", a call
  // for "Quay" is refused and changes nothing.
  const takeBack = (title: string) => send('POST', '/api/recordings/memo/title/reset', { title })
  expect(await takeBack('Quay')).toEqual({
    status: 400,
    body: { error: 'This title was changed somewhere else meanwhile.' },
  })
  expect(await takeBack('Harbour')).toMatchObject({
    status: 200,
    body: { title: 'New Recording 4', suggestedTitle: null, userEdited: false },
  })
  expect(getTitleSuggestion(index, 'memo')).toBeNull()
  // The take follows the memo's present name, not "Quay", the name its family had when it joined.
  const takeIsCalledAsBefore = ['title.set', 'take:2', 'New Recording 4 — Take 2']
  expect(ops().at(-1)).toEqual(takeIsCalledAsBefore)
  // The new title was still waiting in the outbox, so taking it back removes that entry and sends
  // nothing about the memo.
  expect(ops().filter(([, sourceId]) => sourceId === 'memo')).toEqual([])

  // Once others may know of it, they have to be told.
  await put('memo/title', { title: 'Harbour' })
  // With the outbox emptied there is no entry left to withdraw, so the memo needs a title.revert.
  // That has no payload, hence the undefined in third place.
  tellPhone()
  await takeBack('Harbour')
  expect(ops()).toEqual([['title.revert', 'memo', undefined], takeIsCalledAsBefore])
})

test('an undo takes back its own title, not one that was typed since', async () => {
  const { put } = await startLibrary([recordingOf('memo', { title: 'Quay' })])
  await put('memo/title', { title: 'Harbour' })
  // takesBack names the title that the undo expects to find. "Bay" isn't there, so "Harbour"
  // stays.
  expect(await put('memo/title', { title: 'Pier', takesBack: 'Bay' })).toMatchObject({ status: 400 })
  const undo = () => put('memo/title', { title: 'Pier', takesBack: 'Harbour' })
  expect(await undo()).toMatchObject({ status: 200 })
  // As the window does that never heard the answer.
  expect(await undo()).toMatchObject({ status: 200, body: { title: 'Pier' } })
})

test('a new title counts though it cannot be noted beside a take', async () => {
  const noted = { parentSourceId: 'memo', recordedAt: AT, inputName: null, sampleRate: 48_000, channels: 1 }
  writeTakeSidecar(WORKBENCH_TAKES_DIR, 'take:2', { ...noted, durationSeconds: 9 })
  // The id take:2 is written take-2 in file names; the audio lies beside its sidecar.
  writeFileSync(join(WORKBENCH_TAKES_DIR, 'take-2.m4a'), 'audio')
  const { index, put } = await startLibrary([recordingOf('memo', { title: 'Quay' })])
  joinQuay(index, 'take:2')
  // Where the new sidecar would be written.
  mkdirSync(join(WORKBENCH_TAKES_DIR, `take-2.meta.json.${process.pid}.tmp`))
  // A folder already stands under the temporary name, so the sidecar can't be written. The call
  // must succeed all the same, with the take renamed in the database.
  expect(await put('memo/title', { title: 'Harbour' })).toMatchObject({ status: 200 })
  expect(getTitleSuggestion(index, 'take:2')?.suggestedTitle).toBe('Harbour — Take 2')
})

test('edited words go over those that were heard, until a reset', async () => {
  const { index, put, send } = await startLibrary([recordingOf('memo')])
  // The machine's words, spelt differently from the user's below, so that each answer shows whose
  // words it holds.
  upsertTranscript(index, {
    sourceId: 'memo',
    text: 'Harbor light',
    segments: [{ t: 1, text: 'Harbor light' }],
    sampleStartSeconds: 0,
    sampleSeconds: 30,
    isPartial: false,
    speechKind: 'lyrics',
    vocalsSeparated: false,
    transcribeBackend: 'whisper',
    transcribeModel: 'small',
    status: 'ready',
    error: null,
  })
  // The mark covers characters 0 up to but not including 7, which is "Harbour", and has to come
  // back unchanged.
  const segments = [{ t: 1, text: 'Harbour lights', marks: [{ start: 0, end: 7, style: 'bold' }] }]
  expect(await put('memo/transcript', { segments })).toMatchObject({
    status: 200,
    body: { id: 'memo', transcript: { segments, text: 'Harbour lights', userEdited: true } },
  })
  expect(listOutboxOps(index).at(-1)).toMatchObject({ type: 'transcript.set', sourceId: 'memo' })

  const reset = () => send('POST', '/api/recordings/memo/transcript/reset')
  expect(await reset()).toMatchObject({
    status: 200,
    body: { transcript: { text: 'Harbor light', userEdited: false } },
  })
  // An empty list takes the heard words away as well. A plain reset then has nothing to return to
  // and is refused.
  expect(await put('memo/transcript', { segments: [] })).toEqual({
    status: 200,
    body: { id: 'memo', transcript: null },
  })
  expect(await reset()).toEqual({ status: 400, body: { error: 'No transcript to reset' } })
})

/**
 * The position of a line serves as its time: lines('We won', 'to the liver') starts at 0 and 1
 * seconds.
 */
const lines = (...texts: string[]) => texts.map((text, t) => ({ t, text }))

// Each row sets up what stood before the edit and lists the news that the undo should cause. If
// the user had saved something before, one transcript.set brings it back. Otherwise the edit is
// reverted, and words of the machine, if there are some, follow in a set of their own.
test.each<[string, (library: Awaited<ReturnType<typeof startLibrary>>) => unknown, ops: string[]]>([
  ['none', () => {}, ['transcript.revert']],
  [
    'the machine’s',
    ({ index }) => storeSungTake(index, 'memo', ['We won', 'to the liver']),
    ['transcript.revert', 'transcript.set'],
  ],
  [
    'the user’s, over the machine’s',
    ({ index, put }) => {
      storeSungTake(index, 'memo', ['We won', 'to the liver'])
      return put('memo/transcript', { segments: lines('We walked') })
    },
    ['transcript.set'],
  ],
  [
    'typed before the recording',
    ({ index, put }) => {
      // The same words are stored by two ways, as typed ahead of the recording and as an edit of
      // it.
      setTypedWords(index, 'memo', lines('Typed'))
      return put('memo/transcript', { segments: lines('Typed') })
    },
    ['transcript.set'],
  ],
  [
    'cleared ones',
    async ({ put }) => {
      // Words are saved and then cleared. That clearing is the user's own choice, so the undo goes
      // back to it with a set and not with a revert.
      for (const texts of [['Typed'], []]) await put('memo/transcript', { segments: lines(...texts) })
    },
    ['transcript.set'],
  ],
])(
  'an edit that was saved three times is undone at once, and the words before it are there again: %s',
  async (_, begin, told) => {
    const library = await startLibrary([recordingOf('memo')])
    const { index, put, send, ops, tellPhone } = library
    await begin(library)
    // Taken before the edit and compared after the undo, so it has to be read at this point.
    const before = readWordsBefore(index, 'memo')
    // The shared edit id ties the saves together, so one undo goes back past all three and not
    // just past the last.
    const save = (...texts: string[]) => put('memo/transcript', { segments: lines(...texts), edit: '1' })
    const undo = () => send('POST', '/api/recordings/memo/transcript/reset', { edit: '1' })
    // The first round ends with words and the second with none. Both use the id '1', so an edit
    // that was undone must not stand in the way of a new one under the same id.
    for (const last of [['Quay', 'and sea'], []]) {
      for (const texts of [['Quay'], ['Quay', 'and'], last]) await save(...texts)
      // Empties the outbox of the three saves, and of what the preparation caused, so that ops
      // shows the news of the undo alone.
      tellPhone()
      expect(await undo()).toMatchObject({ status: 200 })
      expect(readWordsBefore(index, 'memo')).toEqual(before)
      expect(ops().map(([type]) => type)).toEqual(told)
      // The answer may have been lost on its way.
      expect(await undo()).toMatchObject({ status: 200 })
    }
  },
)

test.each([
  ['before the phone was told of it nobody hears', 0, []],
  ['after the phone was told of its beginning it hears', 1, ['transcript.set', 'transcript.revert']],
])('of an edit that is undone %s', async (_, savesTold, told) => {
  const { put, send, ops, tellPhone } = await startLibrary([recordingOf('memo'), recordingOf('other')])
  for (const [at, text] of ['x', 'xy', 'xyz'].entries()) {
    // The saves are counted from 0. With 0 the outbox is emptied before the first save, so the
    // whole edit is still waiting when it is undone and can be withdrawn. With 1 the phone already
    // has "x", so it must be told of the undo.
    if (at === savesTold) tellPhone()
    await put('memo/transcript', { segments: lines(text), edit: '1' })
    // A change to another recording comes between the saves, so those of the memo don't follow
    // directly on one another.
    await put('other/title', { title: text })
  }
  await send('POST', '/api/recordings/memo/transcript/reset', { edit: '1' })
  // The titles of the other recording wait in the same outbox and are left out here.
  expect(ops().flatMap(([type, sourceId]) => (sourceId === 'memo' ? [type] : []))).toEqual(told)
})

test('an edit is undone only while its words are there, and they are kept', async () => {
  const { index, put, send } = await startLibrary([recordingOf('memo')])
  // A save without an edit id stands for a change that came from elsewhere.
  const save = (text: string, edit?: string) => put('memo/transcript', { segments: lines(text), edit })
  const undo = (edit: string) =>
    send('POST', '/api/recordings/memo/transcript/reset', { edit, keepReplaced: true })
  await save('Mine', '1')
  await save('From the phone')
  expect(await undo('1')).toEqual({ status: 400, body: { error: 'The words have changed since.' } })
  // The refused undo replaced nothing, so there is no copy to keep.
  expect(listSavedTexts(index, 'memo')).toEqual([])
  // The user wants their own words, and then doesn't.
  await save('Mine', '1')
  // The id '1' now belongs to the later save, so the undo leads to what stood before that one,
  // "From the phone", and not to the empty beginning.
  expect(await undo('1')).toMatchObject({ body: { transcript: { text: 'From the phone' } } })
  // keepReplaced leaves a copy of the words that the undo took away.
  expect(listSavedTexts(index, 'memo')).toMatchObject([{ text: 'Mine' }])
  expect(await undo('unknown')).toMatchObject({ status: 400 })
})

test('words that were typed elsewhere since give way only to somebody who has seen them', async () => {
  const { index, put } = await startLibrary([recordingOf('memo')])
  const words = (text: string, more = {}) => [{ t: 0, text, ...more }]
  // knownSegments holds the words the caller last saw. If they are left out, as in the first save,
  // nothing is compared.
  const save = (text: string, known?: object[]) =>
    put('memo/transcript', { segments: words(text), knownSegments: known })
  await save('On the quay (solo)')
  // A window of an earlier version shows brackets in its own form.
  expect(await save('G     C', words('On the quay [ solo ]'))).toMatchObject({ status: 200 })
  // Spaces may put chords over their syllables.
  expect(await save('G  C  D', words('G  C'))).toMatchObject({ status: 409 })
  const segments = words('From the phone', { chords: 'C' })
  await put('memo/transcript', { segments })
  // The text agrees, but the stored line has a chord that the caller doesn't know of, and that is
  // enough for a 409. The answer brings the present words along.
  expect(await save('From here, too', words('From the phone'))).toEqual({
    status: 409,
    body: {
      error: 'These words were changed somewhere else meanwhile.',
      transcript: expect.objectContaining({ segments }),
    },
  })
  expect(getTranscript(index, 'memo')?.text).toBe('From the phone')
  // Clearing is compared like any other save; whoever believes there are no words may not delete
  // those that are there.
  expect(await put('memo/transcript', { segments: [], knownSegments: [] })).toMatchObject({ status: 409 })
  // Sent again, since the first answer never arrived.
  expect(await put('memo/transcript', { segments, knownSegments: [] })).toMatchObject({ status: 200 })
  // Now the caller knows the chord too, so the save goes through. It replaces words that the
  // caller has seen, and no copy is made.
  expect(await save('From here, too', segments)).toMatchObject({ status: 200 })
  expect(listSavedTexts(index, 'memo')).toEqual([])

  // Whoever puts their own over them again leaves them a copy, and one only.
  const insisting = { segments: words('Mine'), knownSegments: words('From here, too'), keepReplaced: true }
  // The second round finds "Mine" already in place. It must neither be refused nor leave another
  // copy.
  for (const _ of ['sent', 'sent again']) await put('memo/transcript', insisting)
  expect(getTranscript(index, 'memo')?.text).toBe('Mine')
  expect(listSavedTexts(index, 'memo')).toMatchObject([{ text: 'From here, too' }])
})

// Typed words count as lyrics where a finished analysis says "Sung". A failed analysis counts as
// little as none, and blank lines are empty whatever was heard.
test.each([
  ['Sung', 'ready', 'Harbour lights', 'lyrics'],
  ['Sung', 'failed', 'Harbour lights', 'speech'],
  [null, null, 'Harbour lights', 'speech'],
  ['Sung', 'ready', ' \n ', 'empty'],
])('words typed where none were heard, style %s (%s): %j is %s', async (style, status, text, speechKind) => {
  const { index, put } = await startLibrary([recordingOf('memo')])
  if (style) heard(index, 'memo', style, 'Singing vocal')
  // Sets the status of the whole table; in the row without a style there is no analysis for it to
  // touch.
  index.prepare('UPDATE analysis SET status = ?').run(status)
  const segments = text.split('\n').map((line, t) => ({ t, text: line }))
  expect(await put('memo/transcript', { segments })).toMatchObject({ body: { transcript: { speechKind } } })
})

test('a words-only track is listed under its first line, and stays on this Mac', async () => {
  const { index, put, send } = await startLibrary()
  // A track without audio: it has no parent and no duration, and its kind is typed.
  writeTakeSidecar(WORKBENCH_TAKES_DIR, 'note:1', {
    parentSourceId: null,
    recordedAt: AT,
    inputName: null,
    sampleRate: 48_000,
    channels: 1,
    durationSeconds: null,
    kind: 'typed',
  })
  const nameAfter = async (...lines: string[]) => {
    const segments = lines.map((text) => ({ t: 0, text }))
    expect(await put('note:1/transcript', { segments })).toMatchObject({ status: 200 })
    const { body } = await send('GET', '/api/recordings/note:1')
    return (body as { title: string }).title
  }
  // With nothing but blanks there is no line to take a name from.
  expect(await nameAfter(' ')).toBe('New Recording')
  // The empty line is passed over, and the first one with words gives the name without its leading
  // space.
  expect(await nameAfter('', ' Harbour lights', 'on the quay')).toBe('Harbour lights')
  // Blank words don't take away the name that was found before.
  expect(await nameAfter('')).toBe('Harbour lights')
  await put('note:1/transcript', { segments: [] })
  // Neither the words nor the name they gave have put anything in the outbox.
  expect([getTranscript(index, 'note:1'), countOutboxOps(index)]).toEqual([null, 0])
})

test('labels and trims are stored as one, and only what others may know is told', async () => {
  const { index, put, ops } = await startLibrary([recordingOf('memo', { durationSeconds: 60 })])
  // Two tags and the start of a trim are there beforehand, without news of them, so that removed
  // tags and a field left out of the request can be told apart.
  withoutOutboxEmission(() =>
    setRecordingLabels(index, [{ sourceId: 'memo', tags: ['demo', 'live'], trimStartSeconds: 10 }]),
  )
  const labels = {
    category: 'Lyric',
    tags: ['Keepers'],
    reviewed: true,
    rating: 7,
    note: 'Try in D',
    trimStartSeconds: 10,
    trimEndSeconds: 50.123,
  }
  // The start of the trim isn't sent, yet 10 is expected in the answer, because a missing field
  // leaves the stored value alone. The end is sent as 50.1234 and comes back rounded to 50.123.
  const { trimStartSeconds: _stored, ...sent } = labels
  // Entries that are null or have an empty id are passed over, while an id that isn't in the
  // library gets labels with default values.
  expect(
    await put('labels', {
      items: [{ id: 'memo', ...sent, trimEndSeconds: 50.1234 }, { id: 'unlisted' }, { id: '' }, null],
    }),
  ).toEqual({
    status: 200,
    body: {
      ok: true,
      items: [
        { id: 'memo', ...labels },
        expect.objectContaining({ id: 'unlisted', category: 'Uncategorized', trimEndSeconds: null }),
      ],
    },
  })
  expect(ops().map(([type, , news]) => [type, news])).toEqual(
    expect.arrayContaining([
      ['tag.add', 'Keepers'],
      ['tag.remove', 'demo'],
      ['tag.remove', 'live'],
      ['note.set', 'Try in D'],
      ['reviewed.set', true],
    ]),
  )
  // Together with the five entries above this rules out news of the category, the rating and the
  // trims.
  expect(ops()).toHaveLength(5)
  // Of 60 seconds these trims would cut 0.02 at the start and 0.01 at the end. That is too little
  // to count, so both are stored as null.
  expect(
    await put('labels', { items: [{ id: 'memo', trimStartSeconds: 0.02, trimEndSeconds: 59.99 }] }),
  ).toMatchObject({ body: { items: [{ trimStartSeconds: null, trimEndSeconds: null }] } })
})

test('the library is listed once for a change of many recordings that nobody knows', async () => {
  const { source, description } = madeUpSource([recordingOf('take:1', { rawMetadata: { madeOn: 'note:1' } })])
  const { send } = await startTestServer({ buildSource: () => ({ source, description }) })
  await send('GET', '/api/recordings')
  // Watched from after the first listing, so the count covers the change alone.
  const list = vi.spyOn(source, 'listRecordings')
  // Thirty pairs give 60 ids, none of them listed. note:1 is one of them, and take:1 names it as
  // madeOn, which is why the answer holds take:1 as well.
  const gone = Array.from({ length: 30 }, (_, at) => [`memo-${at}`, `note:${at}`]).flat()
  const items = gone.map((id) => ({ id, trimStartSeconds: null, trimEndSeconds: null }))
  const { body } = await send('PUT', '/api/recordings/labels', { items })
  expect(body).toMatchObject({ items: expect.arrayContaining([expect.objectContaining({ id: 'take:1' })]) })
  expect(list).toHaveBeenCalledOnce()
})

test('tags of a page that knows nothing yet of what was heard leave that alone', async () => {
  const { index, put } = await startLibrary([recordingOf('memo')])
  heard(index, 'memo', 'Sung', 'Singing vocal')
  // The page sends no knownTags, so "sung", which the analysis gave, is added to its tags and not
  // taken as removed.
  expect(await put('labels', { items: [{ id: 'memo', tags: ['demo', 'Keepers'] }] })).toMatchObject({
    body: { items: [{ tags: ['demo', 'Keepers', 'sung'] }] },
  })
  // A category that a failed analysis left behind is all that's known.
  index.exec("UPDATE analysis SET status = 'failed'")
  // Now the page sends "sung" itself and no longer the other two, and exactly that is stored.
  await put('labels', { items: [{ id: 'memo', tags: ['sung'] }] })
  expect(getRecordingLabelsByIds(index, ['memo']).get('memo')?.tags).toEqual(['sung'])
})

test('tags that another device gave since the page last looked stay', async () => {
  const { index, put } = await startLibrary([recordingOf('memo')])
  // The page knew of "demo" and adds "live". It can't have removed "from the phone", a tag it
  // never saw, so that one is kept behind its own.
  setRecordingLabels(index, [{ sourceId: 'memo', tags: ['demo', 'from the phone'] }])
  expect(
    await put('labels', { items: [{ id: 'memo', tags: ['demo', 'live'], knownTags: ['demo'] }] }),
  ).toMatchObject({ body: { items: [{ tags: ['demo', 'live', 'from the phone'] }] } })
})

/**
 * The first entry is sound and the second has the fault. A call that wrote entry by entry would
 * leave the first one stored, which the test below would notice.
 */
const item = (fields: object) => ({
  items: [
    { id: 'memo', reviewed: true },
    { id: 'memo', ...fields },
  ],
})

// Each row gives the path, the body, the status and the error. An empty id is passed over, so a
// list of nothing else counts as empty. Where tags and rating are both wrong the tags are named,
// and a trim from 10 to 10.3 seconds falls short of the 0.5 required.
test.each([
  ['other/title', { title: 'Harbour' }, 404, 'Recording not found'],
  ['memo/title', { title: ' ' }, 400, 'Body must include a non-empty title string'],
  ['memo/title', { title: 5 }, 400, 'Body must include a non-empty title string'],
  ['other/transcript', { segments: [] }, 404, 'Recording not found'],
  [
    'memo/transcript',
    { segments: [{ text: 'Quay' }] },
    400,
    'Body must include a segments array of { t, text }',
  ],
  [
    'labels',
    { items: [{ id: '' }] },
    400,
    expect.stringMatching(/^items must be a non-empty array of \{ id, /),
  ],
  ['labels', item({ category: ' ' }), 400, 'category must be a non-empty string'],
  ['labels', item({ tags: 'demo', rating: 11 }), 400, 'tags must be an array of strings'],
  ['labels', item({ reviewed: null }), 400, 'reviewed must be a boolean'],
  ['labels', item({ rating: 11 }), 400, 'rating must be an integer 0-10 or null'],
  ['labels', item({ note: null }), 400, 'note must be a string'],
  ['labels', item({ trimEndSeconds: '5' }), 400, 'trimEndSeconds must be a number or null'],
  [
    'labels',
    item({ trimStartSeconds: 10, trimEndSeconds: 10.3 }),
    400,
    'Trim region must be at least 0.5 seconds',
  ],
])('PUT %s refuses %j and writes nothing', async (path, body, status, error) => {
  const { index, put, ops } = await startLibrary([recordingOf('memo')])
  expect(await put(path, body)).toEqual({ status, body: { error } })
  // Neither labels nor news may be left behind by a refused call.
  expect([getRecordingLabelsByIds(index, ['memo']).size, ops()]).toEqual([0, []])
})

test('a body that is no JSON is told as such', async () => {
  const { ask } = await startTestServer({ recordings: [recordingOf('memo')] })
  for (const [path, status] of [
    ['memo/title', 400],
    ['memo/transcript', 400],
    ['labels', 500],
  ] as const) {
    // ask sends the body as it stands, so the lone brace reaches the server as broken JSON.
    const reply = await ask(`/api/recordings/${path}`, { method: 'PUT', body: '{' })
    expect([reply.status, await reply.json()]).toEqual([status, { error: expect.stringContaining('JSON') }])
  }
})

/** Quiet, but for a second of noise from each of these on. */
function writeSound(name: string, seconds: number, loud: readonly number[]) {
  const rate = 8000
  // Dividing the position by the rate gives the second it lies in. With [2, 3, 4] there is sound
  // from 2 to 5 seconds, at half of full strength, and silence elsewhere.
  const samples = Float32Array.from({ length: seconds * rate }, (_, at) =>
    loud.includes(Math.floor(at / rate)) ? Math.sin(at) / 2 : 0,
  )
  mkdirSync(WORKBENCH_HOME, { recursive: true })
  const path = join(WORKBENCH_HOME, name)
  // The header needs the size of the sound in bytes, four for each sample: 8 seconds make 8 × 8000
  // × 4 = 256,000.
  const header = wavHeader({ sampleRate: rate, channels: 1 }, samples.byteLength)
  writeFileSync(path, Buffer.concat([header, new Uint8Array(samples.buffer)]))
  // Named like the fields of a recording, so that it can be handed to recordingOf directly.
  return { resolvedBackupPath: path, durationSeconds: seconds }
}

test('a trim is suggested where the ends are quiet', async () => {
  const { send } = await startLibrary([
    recordingOf('quiet ends', writeSound('a.wav', 8, [2, 3, 4])),
    recordingOf('quiet end', writeSound('b.wav', 8, [0, 1, 2])),
    recordingOf('loud', writeSound('c.wav', 2, [0, 1])),
    recordingOf('unknown length', { ...writeSound('d.wav', 8, [2, 3]), durationSeconds: null }),
    recordingOf('cloud'),
  ])
  const suggest = async (id: string) => (await send('POST', `/api/recordings/${id}/trim-suggest`)).body
  // The sound lasts from 2 to 5 seconds, and 0.15 seconds are left on either side: 2 − 0.15 = 1.85
  // and 5 + 0.15 = 5.15.
  expect(await suggest('quiet ends')).toEqual({
    ok: true,
    suggestion: { startSeconds: 1.85, endSeconds: 5.15, trimStartSeconds: 1.85, trimEndSeconds: 5.15 },
  })
  // The sound begins at once, so nothing is cut there: the start is 0 and its trim null. The end
  // is 3 + 0.15 = 3.15.
  expect(await suggest('quiet end')).toEqual({
    ok: true,
    suggestion: { startSeconds: 0, endSeconds: 3.15, trimStartSeconds: null, trimEndSeconds: 3.15 },
  })
  const none = { ok: true, suggestion: null }
  expect(await suggest('loud')).toEqual({ ...none, reason: 'No meaningful silence to trim' })
  // The file does hold 8 seconds, but without a known duration the recording is treated as too
  // short.
  expect(await suggest('unknown length')).toEqual({ ...none, reason: 'Recording is too short to trim' })
  expect(await suggest('cloud')).toEqual({ error: 'Audio file missing' })
})
