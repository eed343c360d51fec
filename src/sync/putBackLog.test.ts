/*
 * Takes this Mac's log, or parts of it, out of a shared folder and checks that the next
 * runContainerIngest puts it back. The first two tests still have the Mac's own copies of the log
 * to draw on; the last removes those too, so that the state has to be told afresh. Phones and
 * iCloud are played by test classes that exchange files through one Map, the cloud. Settings
 * decide which shared folder a run works on, so they are written before the run they are meant
 * for.
 */
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { seededRandom } from '../../scripts/sample-library/random.ts'
import { type Cloud, ICloudFolder } from '../../test/iCloudFolder.ts'
import { makeMemoLibrary } from '../../test/memoLibrary.ts'
import { Phone } from '../../test/phone.ts'
import { syncDeviceId } from '../container/identity.ts'
import { newMergedRecording, presentTags } from '../container/mergedRecording.ts'
import { ContainerPaths } from '../container/paths.ts'
import { getRecordingLabelsByIds, setRecordingLabels } from '../database/labels.ts'
import { countOutboxOps } from '../database/outbox.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { resetSettingsCache, writeSettings } from '../settings/settings.ts'
import { parseChunk } from '../shared/syncChunk.ts'
import { putBackOwnLog } from './putBackLog.ts'
import { SYNC_LOGS_DIR } from './rememberedOps.ts'
import { runContainerIngest } from './syncRun.ts'

/**
 * Both lie inside the home folder, so removing that after each test clears the shared folders, the
 * database and the settings together.
 */
const [root, other] = ['shared', 'other'].map((name) => join(WORKBENCH_HOME, name)) as [string, string]
const random = seededRandom(1, 0)

beforeEach(async () => {
  for (const folder of [root, other]) mkdirSync(folder, { recursive: true })
  // The settings of the test before are cached though their file is gone, so the cache is dropped
  // before new ones are written.
  resetSettingsCache()
  writeSettings({ syncContainerPath: root })
  await makeMemoLibrary(['memo'])
})
afterEach(() => removeFolder(WORKBENCH_HOME))

const own = (folder: string, ...names: string[]) =>
  join(new ContainerPaths(folder).deviceDir(syncDeviceId()), ...names)
const chunksIn = (folder: string) => readdirSync(own(folder, 'ops')).sort()
/**
 * Takes the chunks' names and full text along with the recorded end, so that equality means the
 * log came back unchanged, not merely with the same ops.
 */
const logIn = (folder: string) => ({
  chunks: chunksIn(folder).map((name) => [name, readFileSync(own(folder, 'ops', name), 'utf8')]),
  throughSeq: JSON.parse(readFileSync(own(folder, 'info.json'), 'utf8')).opsThroughSeq,
})

/**
 * One edit followed by a full run, which publishes it; two calls on a fresh library give two
 * chunks.
 */
async function changeNote(note: string, sourceId = 'memo') {
  withIndex((index) => setRecordingLabels(index, [{ sourceId, note }]))
  await runContainerIngest()
}

test('each shared folder gets this Mac’s whole log as it was, wherever that was cut off', async () => {
  for (const note of ['one', 'two']) await changeNote(note)
  const log = logIn(root)
  expect(log.chunks).toHaveLength(2)

  const whole = join(WORKBENCH_HOME, 'whole')
  cpSync(own(root), whole, { recursive: true })
  // Three states of a log that was cut off: nothing left, only the first chunk, and both chunks
  // without info.json. The third has its ops complete but must get its device record back.
  for (const left of [[], ['ops/0000000000000001.ndjson'], chunksIn(root).map((name) => `ops/${name}`)]) {
    rmSync(join(root, 'devices'), { recursive: true })
    for (const path of left) cpSync(join(whole, path), own(root, path))
    await runContainerIngest()
    expect(logIn(root), left.join()).toEqual(log)
  }

  // No edit is made between the switch and the run, so whatever appears in the other folder is the
  // log carried over.
  writeSettings({ syncContainerPath: other })
  await runContainerIngest()
  expect(logIn(other)).toEqual(log)
  await changeNote('three')
  writeSettings({ syncContainerPath: root })
  await changeNote('four')
  // 'three' was published while the other folder was in use, and 'four' after the return. The
  // first folder must therefore receive the chunk it missed before the new one, which makes its
  // first three equal to the other's.
  expect(logIn(root).chunks.slice(0, 3)).toEqual(logIn(other).chunks)

  // iCloud has its bytes, and would find two files under one name.
  const [first = ''] = chunksIn(root)
  // A leading dot and '.icloud' mark a file whose bytes iCloud has taken off the disk. The chunk
  // counts as being there, so a run that publishes 'five' must not write it a second time.
  renameSync(own(root, 'ops', first), own(root, 'ops', `.${first}.icloud`))
  await changeNote('five')
  expect(existsSync(own(root, 'ops', first))).toBe(false)
})

test('in a folder that can’t be told of them, older edits of the phone’s don’t replace the Mac’s either', async () => {
  const cloud: Cloud = new Map()
  const phone = new Phone({ cloud, random })
  phone.record('phone:a', Buffer.from('sound'))
  phone.write('phone:a', 'note.set', { note: 'phone' })
  phone.exchange()
  new ICloudFolder(root, syncDeviceId(), cloud, random).settle()
  await runContainerIngest()
  await changeNote('Mac', 'phone:a')
  // Publishing is off, so the other folder never gets the Mac's note, while the shared cloud still
  // brings it the phone's older one. The Mac's edit has to win from what this Mac knows itself.
  writeSettings({ syncContainerPath: other, publishToContainer: false })
  new ICloudFolder(other, syncDeviceId(), cloud, random).settle()
  await runContainerIngest()
  const labels = withIndex((index) => getRecordingLabelsByIds(index, ['phone:a']))
  expect(labels.get('phone:a')?.note).toBe('Mac')
})

test('without copies everything is told again as of when it was done, so that old edits lose and newer ones win', async () => {
  const cloud: Cloud = new Map()
  const folder = new ICloudFolder(root, syncDeviceId(), cloud, random)
  const phone = new Phone({ cloud, random })
  // Repeats until the outbox is empty, as one run need not publish everything. The folder settles
  // before the run to bring in the phone's files and after it to send out the Mac's.
  const sync = async () => {
    do {
      phone.exchange({ everything: true })
      folder.settle()
      await runContainerIngest()
      folder.settle()
    } while (withIndex(countOutboxOps) > 0)
  }
  const writeOnPhone = (id: string, text: string) => {
    phone.write(id, 'title.set', { title: text, titleSource: 'user' })
    phone.write(id, 'transcript.set', { text, segments: [], userEdited: true })
    phone.write(id, 'note.set', { note: text })
    phone.write(id, 'tag.add', { tag: text })
  }
  phone.record('phone:a', Buffer.from('sound'))
  await sync()
  for (const id of ['memo', 'phone:a']) writeOnPhone(id, 'old')
  await sync()
  // The edits differ by recording on purpose: 'phone:a' keeps the phone's transcript but loses its
  // tag, while 'memo' gets a transcript and a tag of the Mac's.
  withIndex((index) => {
    for (const sourceId of ['memo', 'phone:a']) updateUserTitle(index, sourceId, 'Mac')
    updateUserTranscript(index, 'memo', [{ t: 0, text: 'Mac' }])
    setRecordingLabels(index, [
      { sourceId: 'memo', tags: ['Mac'], note: '' },
      { sourceId: 'phone:a', tags: [], note: 'Mac' },
    ])
  })
  await sync()
  // Written after the Mac's edits but exchanged only once the log is gone. If the Mac's title were
  // told again with the time of the retelling, it would wrongly beat this one.
  phone.write('memo', 'title.set', { title: 'newest', titleSource: 'user' })

  // Clearing the local folders wouldn't do, since the cloud would hand the Mac's chunks back when
  // the folder settles. Deleting from a Map while going through its keys is allowed.
  for (const path of cloud.keys()) if (path.includes(syncDeviceId())) cloud.delete(path)
  for (const gone of [SYNC_LOGS_DIR, join(root, 'devices')]) removeFolder(gone)
  await sync()
  // Once is enough.
  expect(putBackOwnLog(root, syncDeviceId())).toBeNull()
  const told = chunksIn(root).flatMap((name) => parseChunk(readFileSync(own(root, 'ops', name), 'utf8')).ops)
  // Two ops for title and transcript together: the state is told, not each edit that led to it.
  const aboutMemo = told.filter(({ sourceId }) => sourceId === 'memo').map(({ type }) => type)
  expect(aboutMemo.filter((type) => type === 'title.set' || type === 'transcript.set')).toHaveLength(2)
  // A phone that starts with nothing can only know what the cloud now holds, so its library shows
  // whether the retold log suffices on its own.
  const newcomer = new Phone({ cloud, random, deviceId: 'phone:2' })
  newcomer.exchange({ everything: true })
  const onPhone = (id: string) => {
    const { title, transcript, note, ...merged } = newcomer.library().get(id) ?? newMergedRecording(id)
    return [title.value, transcript.value?.text, note.value, ...presentTags(merged)]
  }
  // Gives the database's values in the same order as onPhone, so that both sides can be held
  // against one expected list.
  const here = (id: string) =>
    withIndex((index) => {
      const { note = null, tags = [] } = getRecordingLabelsByIds(index, [id]).get(id) ?? {}
      return [getTitleSuggestion(index, id)?.suggestedTitle, getTranscript(index, id)?.text, note, ...tags]
    })
  // 'memo' has the phone's newest title beside the Mac's transcript and tag; the phone's 'old'
  // values must not return on either side.
  expect([onPhone('memo'), here('memo')]).toEqual(Array(2).fill(['newest', 'Mac', '', 'Mac']))
  // Title and note are the Mac's, the transcript it never changed is still 'old', and the list
  // ends there because the removed tag stays removed.
  expect([onPhone('phone:a'), here('phone:a')]).toEqual(Array(2).fill(['Mac', 'old', 'Mac']))
  expect(newcomer.library().get('memo')?.capture).toMatchObject({ audioFormat: 'aac' })
})
