import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { seededRandom } from '../../scripts/sample-library/random.ts'
import { type Cloud, ICloudFolder } from '../../test/iCloudFolder.ts'
import { HEARD, makeMemoLibrary, TITLE } from '../../test/memoLibrary.ts'
import { Phone } from '../../test/phone.ts'
import { openTestIndex } from '../../test/testIndex.ts'
import { syncDeviceId } from '../container/identity.ts'
import { listOutboxOps } from '../database/outbox.ts'
import { listPhoneTranscribedIds } from '../database/phoneTranscriptions.ts'
import { upsertSyncedTranscript } from '../database/syncedTranscripts.ts'
import { getTranscript } from '../database/transcripts.ts'
import { clearUserTranscript, updateUserTranscript } from '../database/userTranscripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { buildCompositeSource } from '../library/buildSource.ts'
import { resetSettingsCache, writeSettings } from '../settings/settings.ts'
import type { TranscriptRow } from '../shared/transcript.ts'
import { runContainerIngest } from '../sync/syncRun.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../voice-memos/syncedStore.ts'
import { selectPhoneTakesToTranscribe, settle, transcribePhoneTakes } from './phoneTakes.ts'
import { processPendingWithGrouping } from './processPending.ts'

afterEach(() => {
  removeFolder(WORKBENCH_HOME)
  resetSettingsCache()
})

test('what the phone recorded plays here, and gets words and a name that arrive on the phone', async () => {
  await makeMemoLibrary(['memo'])
  const sound = readFileSync(join(SYNCED_STORE_RECORDINGS_DIR, 'memo.m4a'))
  const root = join(WORKBENCH_HOME, 'shared')
  mkdirSync(root)
  writeSettings({ syncContainerPath: root })
  const cloud: Cloud = new Map()
  const random = seededRandom(1, 0)
  const phone = new Phone({ cloud, random })
  const folder = new ICloudFolder(root, syncDeviceId(), cloud, random)
  const sync = async () => {
    phone.exchange({ everything: true })
    folder.settle()
    await runContainerIngest()
    folder.settle()
    phone.exchange({ everything: true })
  }
  phone.record('phone:unnamed', sound)
  phone.write('phone:unnamed', 'transcript.set', { text: 'We want to the liver', segments: [] })
  phone.record('phone:named', sound)
  phone.write('phone:named', 'title.set', { title: 'Mine', titleSource: 'user' })
  await sync()

  const { source } = buildCompositeSource()
  const listed = (await source.listRecordings()).find(({ sourceId }) => sourceId === 'phone:unnamed')
  expect(listed && readFileSync((await source.resolveAudio(listed)) ?? '').equals(sound)).toBe(true)

  expect(await processPendingWithGrouping()).toMatchObject({ phone: { published: 2, left: 0 } })
  await sync()
  const library = phone.library()
  expect(library.get('phone:unnamed')?.transcript.value?.text).toBe(HEARD)
  expect(library.get('phone:unnamed')?.title.value).toContain(TITLE)
  expect(library.get('phone:named')).toMatchObject({
    title: { value: 'Mine' },
    transcript: { value: { text: HEARD } },
  })
  expect(await processPendingWithGrouping()).toMatchObject({ phone: { published: 0, left: 0 } })
})

const words = (text: string, transcribedAt: string): TranscriptRow => ({
  sourceId: 'phone:a',
  text,
  segments: text ? [{ t: 0, text }] : [],
  originalText: text,
  originalSegments: [],
  sampleStartSeconds: 0,
  sampleSeconds: 9,
  isPartial: false,
  userEdited: false,
  speechKind: 'lyrics',
  vocalsSeparated: false,
  transcribeBackend: 'whisperkit',
  transcribeModel: '',
  transcribedAt,
  status: 'ready',
  error: null,
  words: null,
})
const BEFORE = words('the liver', '2026-03-01T10:00:00.000Z')
const LATER = '2026-03-01T11:00:00.000Z'

test.each([
  ['new words', words('the river', LATER), false, 'published', 'the river'],
  ['silence', words('', LATER), false, 'no_words', 'the liver'],
  ['a window of it', { ...words('the', LATER), isPartial: true }, false, 'no_words', 'the liver'],
  ['a failure', { ...words('', LATER), status: 'failed' as const }, false, 'no_words', 'the liver'],
  ['nothing at all', BEFORE, false, 'no_words', 'the liver'],
  ['a crash', words('the river', LATER), true, 'failed', 'the liver'],
])(
  'after %s the phone has the better words, and the recording is done',
  (_, heard, hasThrown, outcome, text) => {
    const index = openTestIndex()
    upsertSyncedTranscript(index, BEFORE)
    upsertSyncedTranscript(index, heard, { force: true })
    expect(settle(index, 'phone:a', BEFORE, hasThrown)).toBe(outcome)
    expect(getTranscript(index, 'phone:a')?.text).toBe(text)
    expect(listOutboxOps(index).map(({ type }) => type)).toEqual(
      outcome === 'published' ? ['transcript.set'] : [],
    )
    expect(listPhoneTranscribedIds(index)).toEqual(new Set(['phone:a']))
  },
)

test('words that the user types or clears while this Mac listens stay so', () => {
  const index = openTestIndex()
  upsertSyncedTranscript(index, BEFORE)
  updateUserTranscript(index, 'phone:a', [{ t: 0, text: 'my river' }])
  expect(settle(index, 'phone:a', BEFORE, false)).toBe('no_words')
  expect(getTranscript(index, 'phone:a')?.text).toBe('my river')
  clearUserTranscript(index, 'phone:a')
  expect(settle(index, 'phone:a', BEFORE, true)).toBe('no_words')
  expect(getTranscript(index, 'phone:a')).toBeNull()
  expect(listOutboxOps(index)).toEqual([])
})

test('words that the user types while the sound is looked for stay as well', async () => {
  await makeMemoLibrary(['memo'])
  const { source } = buildCompositeSource()
  const library = (await source.listRecordings()).map((memo) => ({ ...memo, sourceId: 'phone:a' }))
  withIndex((index) => upsertSyncedTranscript(index, BEFORE))
  source.resolveAudio = async ({ resolvedBackupPath }) => {
    withIndex((index) => updateUserTranscript(index, 'phone:a', [{ t: 0, text: 'my river' }]))
    return resolvedBackupPath
  }
  expect(await transcribePhoneTakes({ source, library }, undefined)).toMatchObject({ published: 0, left: 0 })
  expect(withIndex((index) => getTranscript(index, 'phone:a'))?.text).toBe('my river')
})

test('the newest is worked on first, and only what is here, untried and in nobody’s own words', () => {
  const take = (
    sourceId: string,
    recordedAt: string | null,
    resolvedBackupPath: string | null = '/a.m4a',
  ) => ({
    sourceId,
    recordedAt,
    resolvedBackupPath,
    deviceId: 'container',
    title: null,
    durationSeconds: null,
    originalRelativePath: null,
    fileSizeBytes: null,
    deleted: false,
    rawMetadata: {},
  })
  const library = [
    take('phone:undated', null),
    take('phone:old', '2026-03-01'),
    take('phone:b', '2026-03-02'),
    take('phone:a', '2026-03-02'),
    take('memo', '2026-03-03'),
    take('phone:away', '2026-03-03', null),
    take('phone:worked', '2026-03-03'),
    take('phone:deleted', '2026-03-03'),
    take('phone:typed', '2026-03-03'),
  ]
  const owed = selectPhoneTakesToTranscribe(
    library,
    new Set(['phone:worked']),
    new Set(['phone:deleted']),
    new Map([['phone:typed', { userEdited: true }]]),
  )
  expect(owed.map(({ sourceId }) => sourceId)).toEqual(['phone:a', 'phone:b', 'phone:old', 'phone:undated'])
})
