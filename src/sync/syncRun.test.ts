import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { seededRandom } from '../../scripts/sample-library/random.ts'
import { type Cloud, ICloudFolder } from '../../test/iCloudFolder.ts'
import { makeMemoLibrary } from '../../test/memoLibrary.ts'
import { Phone } from '../../test/phone.ts'
import { storeSungTake } from '../../test/sungTake.ts'
import { syncDeviceId } from '../container/identity.ts'
import { ContainerPaths } from '../container/paths.ts'
import { getDeletedNamesBySourceIds } from '../database/deletedNames.ts'
import { getRecordingLabelsByIds, setRecordingLabels } from '../database/labels.ts'
import { countOutboxOps } from '../database/outbox.ts'
import { openProcessingRequestIds } from '../database/processingRequests.ts'
import {
  clearRecordingStates,
  getRecordingState,
  getRecordingStates,
  setRecordingState,
} from '../database/recordingState.ts'
import { listSavedTexts } from '../database/savedTexts.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { resetUserTranscript, updateUserTranscript } from '../database/userTranscripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { fileStamp } from '../filesystem/jsonFile.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH, WORKBENCH_AUDIO_DIR, WORKBENCH_HOME } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { buildCompositeSource } from '../library/buildSource.ts'
import { resetSettingsCache, writeSettings } from '../settings/settings.ts'
import { readSyncProgress } from './containerStatus.ts'
import { requestContainerSync } from './syncCoordinator.ts'
import { runContainerIngest } from './syncRun.ts'

const root = join(WORKBENCH_HOME, 'shared')
let cloud: Cloud
let phone: Phone
let folder: ICloudFolder

beforeEach(() => {
  mkdirSync(root, { recursive: true })
  resetSettingsCache()
  writeSettings({ syncContainerPath: root })
  cloud = new Map()
  const random = seededRandom(1, 0)
  phone = new Phone({ cloud, random, now: () => Date.now() })
  folder = new ICloudFolder(root, syncDeviceId(), cloud, random)
})
afterEach(() => removeFolder(WORKBENCH_HOME))

/** All that was changed anywhere arrives everywhere. */
async function sync() {
  phone.exchange()
  folder.settle()
  const { pass } = await runContainerIngest()
  folder.settle()
  phone.exchange({ everything: true })
  return pass
}

const setNote = (note: string) =>
  withIndex((index) => setRecordingLabels(index, [{ sourceId: 'phone:a', note }]))
const noteHere = () => withIndex((index) => getRecordingLabelsByIds(index, ['phone:a']).get('phone:a')?.note)

const stampsBelow = (path: string) =>
  readdirSync(path, { recursive: true, encoding: 'utf8' })
    .sort()
    .map((name) => `${name} ${fileStamp(join(path, name))}`)

test('a pass with nothing new writes nothing, in the folder or in the index', async () => {
  phone.record('phone:a', Buffer.from('sound'))
  phone.write('phone:a', 'note.set', { note: 'by phone' })
  expect(await sync()).toMatchObject({ examined: 1, audioCopied: 1 })
  const state = () => [
    stampsBelow(root),
    fileStamp(CONTAINER_LIBRARY_SNAPSHOT_PATH),
    withIndex((index) => index.prepare('SELECT * FROM recording_labels').all()),
  ]
  // Once a day everything is read again, and a new one may begin just now.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  for (const readAnyway of [true, false]) {
    const [folders, snapshot, rows] = state()
    const phases = new Set<string>()
    const { pass } = await runContainerIngest({ readAnyway, onProgress: ({ phase }) => phases.add(phase) })
    expect([...phases].join()).toBe(
      readAnyway ? 'starting,reading,merging,writing,copying,finishing' : 'starting,copying,finishing',
    )
    expect(pass).toMatchObject({ root, examined: 1, audioCopied: 0 })
    expect(state()).toEqual([folders, readAnyway ? expect.any(String) : snapshot, rows])
  }
  vi.useRealTimers()

  phone.write('phone:a', 'note.set', { note: 'by phone again' })
  await sync()
  expect(noteHere()).toBe('by phone again')
})

test('a log that is here and can’t be read is tried again, though nothing in the folder has changed', async () => {
  const chunk = new ContainerPaths(root).deviceOpChunk('phone:2', 1)
  // Node refuses to read it, as macOS does while it can't fetch a file.
  mkdirSync(chunk, { recursive: true })
  for (let pass = 0; pass < 2; pass++) {
    const phases: string[] = []
    await runContainerIngest({ onProgress: ({ phase }) => phases.push(phase) })
    expect(phases).toContain('reading')
  }
})

test('while iCloud has taken back what this Mac published, the older edit of the phone stays out', async () => {
  phone.record('phone:a', Buffer.from('sound'))
  phone.write('phone:a', 'note.set', { note: 'by phone' })
  await sync()
  setNote('by Mac')
  await sync()
  expect(phone.library().get('phone:a')?.note.value).toBe('by Mac')
  const [chunk = ''] = readdirSync(new ContainerPaths(root).deviceOpsDir(syncDeviceId()))
  writeFileSync(join(new ContainerPaths(root).deviceOpsDir(syncDeviceId()), chunk), '')
  for (let pass = 0; pass < 2; pass++) {
    await runContainerIngest({ readAnyway: true })
    expect(noteHere()).toBe('by Mac')
  }
  // The phone's log goes as well, and its recording stays in the library.
  rmSync(join(root, 'devices', phone.deviceId, 'ops'), { recursive: true })
  await runContainerIngest()
  expect((await buildCompositeSource().source.listRecordings()).map(({ sourceId }) => sourceId)).toEqual([
    'phone:a',
  ])
  expect(noteHere()).toBe('by Mac')
})

test('what was said of a recording before it was announced arrives with it', async () => {
  phone.write('phone:a', 'transcript.set', { text: 'by phone', userEdited: true })
  phone.write('phone:a', 'rating.set', { rating: 7 })
  expect(await sync()).toMatchObject({ examined: 0 })
  phone.record('phone:a', Buffer.from('sound'))
  await sync()
  withIndex((index) => {
    expect(getTranscript(index, 'phone:a')?.text).toBe('by phone')
    expect(getRecordingLabelsByIds(index, ['phone:a']).get('phone:a')?.rating).toBe(7)
  })
})

test('who doesn’t publish keeps their own edits, and hears of the phone’s all the same', async () => {
  writeSettings({ publishToContainer: false })
  phone.record('phone:a', Buffer.from('sound'))
  phone.write('phone:a', 'note.set', { note: 'by phone' })
  await sync()
  expect(noteHere()).toBe('by phone')
  setNote('by Mac')
  phone.write('phone:a', 'tag.add', { tag: 'Keepers' })
  await sync()
  await sync()
  expect(noteHere()).toBe('by Mac')
  expect(withIndex((index) => getRecordingLabelsByIds(index, ['phone:a']).get('phone:a')?.tags)).toEqual([
    'Keepers',
  ])
  expect(withIndex(countOutboxOps)).toBe(1)
  expect(readdirSync(join(root, 'devices'))).toEqual([phone.deviceId])
})

test('of all edits the latest stays, however long any of them was on its way', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const random = seededRandom(2, 0)
  phone.record('phone:a', Buffer.from('sound'))
  await sync()
  for (let edit = 1; edit <= 100; edit++) {
    vi.setSystemTime(Date.now() + 60_000)
    const note = `${edit}`
    if (random() < 0.5) setNote(note)
    else phone.write('phone:a', 'note.set', { note })
    if (random() < 0.5) phone.exchange()
    if (random() < 0.5) folder.settle()
    else folder.stir()
    // What isn't published now waits, while the others' news comes in.
    writeSettings({ publishToContainer: random() < 0.5 })
    if (random() < 0.7) await runContainerIngest()
    if (edit % 4 > 0) continue
    writeSettings({ publishToContainer: true })
    await sync()
    await sync()
    expect([noteHere(), phone.library().get('phone:a')?.note.value]).toEqual([note, note])
  }
})

test('after a while with another folder, a recording is still sorted as it was here', async () => {
  phone.record('phone:a', Buffer.from('sound'))
  phone.write('phone:a', 'rating.set', { rating: 3 })
  phone.write('phone:a', 'category.set', { category: 'Lyric' })
  await sync()
  const sorted = { rating: 9, category: 'Riff' }
  withIndex((index) => setRecordingLabels(index, [{ sourceId: 'phone:a', ...sorted }]))
  const other = join(WORKBENCH_HOME, 'other')
  mkdirSync(other)
  writeSettings({ syncContainerPath: other })
  await runContainerIngest()
  writeSettings({ syncContainerPath: root })
  await sync()
  expect(withIndex((index) => getRecordingLabelsByIds(index, ['phone:a']).get('phone:a'))).toMatchObject(
    sorted,
  )
})

test('a pass over another folder tells nothing there, so the phone still hears of it', async () => {
  phone.record('phone:a', Buffer.from('sound'))
  await sync()
  setNote('by Mac')
  const other = join(WORKBENCH_HOME, 'other')
  mkdirSync(other)
  await runContainerIngest({ root: other, readAnyway: true })
  expect(readdirSync(other)).toEqual([])
  await runContainerIngest({ root: `${root}/`, readAnyway: true })
  await sync()
  expect([noteHere(), phone.library().get('phone:a')?.note.value]).toEqual(['by Mac', 'by Mac'])
})

test('the phone learns of all memos, and one that it deletes is hidden under its name', async () => {
  const memos = Array.from({ length: 30 }, (_, at) => `memo-${at}`)
  await makeMemoLibrary(memos)
  // None has been worked on, so their sound is here and nowhere else.
  expect(await sync()).toMatchObject({ audioFound: 30, audioMissing: 0 })
  expect([...phone.library().keys()].sort()).toEqual(memos.sort())
  phone.write('memo-7', 'state.set', { state: 'deleted' })
  expect(await sync()).toMatchObject({ tombstonedMacRecords: 1 })
  withIndex((index) => {
    expect(getRecordingState(index, 'memo-7')).toBe('deleted')
    expect(getDeletedNamesBySourceIds(index, ['memo-7']).get('memo-7')?.nameKey).toBe('new recording')
  })
})

test('what the phone asks to have processed next is open after one pass', async () => {
  await makeMemoLibrary(['memo'])
  phone.ask('memo')
  await sync()
  expect(withIndex(openProcessingRequestIds)).toEqual(['memo'])
})

test('a memo that another Mac has told of keeps what was changed there since, also when this one joins late', async () => {
  const id = 'memo-0'
  await makeMemoLibrary([id])
  withIndex((index) => {
    updateUserTitle(index, id, 'old')
    setRecordingLabels(index, [{ sourceId: id, note: 'old', tags: ['Keepers'] }])
  })
  const otherMac = new Phone({ cloud, random: seededRandom(1, 0), deviceId: 'mac:2' })
  otherMac.write(id, 'recording.created', { recordedAt: '2026-03-20T20:00:00.000Z' })
  otherMac.write(id, 'title.set', { title: 'new', titleSource: 'user' })
  otherMac.write(id, 'note.set', { note: 'new' })
  otherMac.exchange()
  await sync()
  const here = withIndex((index) => [
    getTitleSuggestion(index, id)?.suggestedTitle,
    getRecordingLabelsByIds(index, [id]).get(id)?.note,
  ])
  const there = phone.library().get(id)
  expect([...here, there?.title.value, there?.note.value]).toEqual(Array(4).fill('new'))
  expect(there?.tags.get('keepers')?.present).toBe(true)
})

test.each([
  ['the first pass', 0],
  ['the next pass', 1],
])(
  'words that are typed over what was heard, and reset before %s, leave the phone what was heard',
  async (_, passes) => {
    await makeMemoLibrary(['memo'])
    for (let pass = 0; pass < passes; pass++) await sync()
    withIndex((index) => {
      storeSungTake(index, 'memo', ['We walked'])
      for (const text of ['We', 'We ran']) updateUserTranscript(index, 'memo', [{ t: 0, text }])
      resetUserTranscript(index, 'memo')
    })
    await sync()
    const here = withIndex((index) => getTranscript(index, 'memo')?.text)
    expect([here, phone.library().get('memo')?.transcript.value?.text]).toEqual(['We walked', 'We walked'])
  },
)

test.each([
  ['older', 'the first publish succeeds', 'typed here', 'typed there'],
  ['older', 'the first publish fails', 'typed here', 'typed there'],
  ['newer', 'the first publish succeeds', 'typed there', 'typed here'],
  ['newer', 'the first publish fails', 'typed there', 'typed here'],
])(
  'words from before there was a shared folder meet %s ones of another Mac, and %s',
  async (age, publish, latest, other) => {
    vi.useFakeTimers({ toFake: ['Date'] })
    onTestFinished(() => void vi.useRealTimers())
    const at = (time: string) => vi.setSystemTime(`2026-04-${time}:00:00Z`)
    await makeMemoLibrary(['memo'])
    writeSettings({ syncContainerPath: null })
    at('02T10')
    withIndex((index) => {
      for (const text of ['typed', 'typed here']) updateUserTranscript(index, 'memo', [{ t: 0, text }])
    })

    at(age === 'older' ? '01T10' : '03T10')
    const otherMac = new Phone({
      cloud,
      random: seededRandom(1, 0),
      deviceId: 'mac:2',
      now: () => Date.now(),
    })
    otherMac.write('memo', 'recording.created', { recordedAt: '2026-03-20T20:00:00.000Z' })
    otherMac.write('memo', 'transcript.set', { text: 'typed there', segments: [], userEdited: true })
    otherMac.exchange()

    at('04T10')
    writeSettings({ syncContainerPath: root })
    const folderOfThisMac = new ContainerPaths(root).deviceDir(syncDeviceId())
    if (publish === 'the first publish fails') {
      folder.settle()
      writeFileSync(folderOfThisMac, '')
      expect((await runContainerIngest()).pass.publishError).not.toBeNull()
      rmSync(folderOfThisMac)
    }
    for (let pass = 0; pass < 2; pass++) await sync()
    const [words, kept] = withIndex((index) => [getTranscript(index, 'memo'), listSavedTexts(index, 'memo')])
    expect([words?.text, phone.library().get('memo')?.transcript.value?.text]).toEqual([latest, latest])
    expect(kept.map(({ text }) => text)).toContain(other)
  },
)

test('a phone’s recording that is archived, here or there, stays in the Archive, and can be taken back', async () => {
  phone.record('phone:a', Buffer.from('sound'))
  phone.record('phone:b', Buffer.from('sound'))
  await sync()
  withIndex((index) => setRecordingState(index, 'phone:a', 'trashed'))
  phone.write('phone:b', 'state.set', { state: 'trashed' })
  await sync()
  const listed = await buildCompositeSource().source.listRecordings()
  const states = () => withIndex((index) => getRecordingStates(index, ['phone:a', 'phone:b']))
  expect(new Set(listed.map(({ sourceId }) => sourceId))).toEqual(new Set(states().keys()))
  withIndex((index) => clearRecordingStates(index, ['phone:a', 'phone:b']))
  await sync()
  expect(states().size).toBe(0)
  expect([...phone.library().values()].map(({ state }) => state.value)).toEqual(['active', 'active'])
})

test('with reading off, or signed out of iCloud, the phone’s songs stay, play, and are nobody else’s to announce', async () => {
  phone.record('phone:a', Buffer.from('sound'))
  await sync()
  const listed = async () => {
    const { source, syncContainerPath } = buildCompositeSource()
    const [record] = await source.listRecordings()
    return [
      syncContainerPath,
      record?.sourceId,
      record?.deviceId,
      record && (await source.resolveAudio(record)),
    ]
  }
  const [, ...song] = await listed()
  expect(song).toEqual(['phone:a', 'container', expect.stringContaining(WORKBENCH_AUDIO_DIR)])
  writeSettings({ syncContainerEnabled: false })
  expect(await listed()).toEqual([null, ...song])
  writeSettings({ syncContainerEnabled: true })
  rmSync(root, { recursive: true })
  expect(await listed()).toEqual([null, ...song])
})

test('this Mac waits only for the sound that it hasn’t got', async () => {
  phone.record('phone:a', Buffer.from('sound'))
  phone.write('phone:b', 'recording.created', { recordedAt: '2026-03-01T08:00:00.000Z' })
  expect(await sync()).toMatchObject({ audioFound: 1, audioMissing: 1 })
  // Once it's copied, iCloud may take it back.
  rmSync(join(root, 'audio', phone.deviceId), { recursive: true })
  const { pass } = await runContainerIngest()
  expect(pass).toMatchObject({ audioFound: 1, audioMissing: 1 })
})

test('who asks for a pass is told how it went, not all that was read', async () => {
  phone.record('phone:a', Buffer.from('sound'))
  phone.exchange()
  folder.settle()
  expect(Object.keys(await requestContainerSync('startup'))).toEqual(['pass'])
})

test('a pass that can’t tell what was changed here says so until one can, and brings the phone’s news all the same', async () => {
  phone.record('phone:a', Buffer.from('sound'))
  await sync()
  setNote('by Mac')
  phone.write('phone:a', 'tag.add', { tag: 'Keepers' })
  phone.exchange()
  folder.settle()
  const folderOfThisMac = new ContainerPaths(root).deviceDir(syncDeviceId())
  writeFileSync(folderOfThisMac, '')
  for (const labelsWritten of [1, 1]) {
    expect(await requestContainerSync('startup')).toMatchObject({ pass: { labelsWritten } })
    expect(readSyncProgress().lastError).toEqual({
      at: expect.any(String),
      trigger: 'startup',
      message: expect.stringMatching(/^The other devices could not be told everything: .+/),
    })
  }
  rmSync(folderOfThisMac)
  await requestContainerSync('startup')
  expect(readSyncProgress().lastError).toBeNull()
  await sync()
  expect(phone.library().get('phone:a')?.note.value).toBe('by Mac')
})

test('a pass is heard of while it reads all that the user imports, which may take hours', async () => {
  const imports = join(WORKBENCH_HOME, 'Imports')
  mkdirSync(imports)
  for (const name of ['a', 'b', 'c']) writeFileSync(join(imports, `${name}.m4a`), name.repeat(2000))
  writeSettings({ importFolderPath: imports })
  const phases: string[] = []
  await runContainerIngest({ onProgress: ({ phase }) => phases.push(phase) })
  expect(phases.filter((phase) => phase === 'starting')).toHaveLength(1 + 3)
})

test('passes of two processes take turns', async () => {
  phone.record('phone:a', Buffer.from('sound'))
  phone.exchange()
  folder.settle()
  const phases: string[] = []
  const pass = (name: string) =>
    runContainerIngest({ readAnyway: true, onProgress: ({ phase }) => phases.push(`${name} ${phase}`) })
  await Promise.all([pass('app'), pass('agent')])
  const atWork = phases.filter((phase) => !phase.endsWith('starting')).map((phase) => phase.split(' ')[0])
  expect(atWork.join(' ')).toMatch(/^(app ?)+(agent ?)+$/)
})
