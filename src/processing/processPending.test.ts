import { EventEmitter } from 'node:events'
import { copyFileSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { HEARD, makeMemoLibrary, TITLE } from '../../test/memoLibrary.ts'
import { callInOwnProcess } from '../../test/ownProcess.ts'
import { recordMemo } from '../../test/recordMemo.ts'
import { makeCommand, makeHeldCommand } from '../../test/standIns.ts'
import { storeSungTake } from '../../test/sungTake.ts'
import { openProcessingRequestIds, recordProcessingRequest } from '../database/processingRequests.ts'
import { setRecordingState } from '../database/recordingState.ts'
import { createSongGroups, listSongGroups } from '../database/songGroups.ts'
import { upsertSyncedTranscript } from '../database/syncedTranscripts.ts'
import {
  getTitleSuggestion,
  getTitleSuggestionsByIds,
  updateUserTitle,
  upsertSyncedTitleSuggestion,
} from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { updateUserTranscript, withdrawTranscript } from '../database/userTranscripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_HOME, WORKBENCH_TAKES_DIR } from '../filesystem/paths.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin, whisperCppBin } from '../runtime/binaries.ts'
import { makeSnippet } from '../snippets/makeSnippet.ts'
import { setLocalTitleBackend } from '../title/askTitleModel.ts'
import { localTitleModelStatus } from '../title/titleModelFile.ts'
import { createUtilityTitleBackend } from '../title/utilityTitleBackend.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../voice-memos/syncedStore.ts'
import { listFinishedIds } from './finishedTakes.ts'
import { writeLibraryHorizon } from './libraryHorizon.ts'
import { processPendingWithGrouping } from './processPending.ts'

afterEach(() => removeFolder(WORKBENCH_HOME))

/** Recordings of which only some have sound that can be read. The others fail as soon as they're listened to. */
async function makeMemos(ids: readonly string[], withSound: readonly string[], newest?: Date) {
  await makeMemoLibrary(ids, newest)
  for (const id of ids) {
    if (!withSound.includes(id)) writeFileSync(join(SYNCED_STORE_RECORDINGS_DIR, `${id}.m4a`), 'No sound')
  }
}

const ask = (sourceId: string, requestedAt: string) =>
  withIndex((index) => recordProcessingRequest(index, { sourceId, requestedAt, requestedBy: 'phone' }))

/** Does something before each take of a pass, as the user or a device would meanwhile, and then lets it go on or not. */
const beforeEachTake = (...works: (() => 'stop' | unknown)[]) => ({
  shouldStop: () => works.shift()?.() === 'stop',
})

test('a pass takes up first what was asked for, and looks anew before every take', async () => {
  await makeMemos(['a', 'b', 'c', 'd', 'e'], ['c'])
  withIndex((index) => {
    setRecordingState(index, 'e', 'trashed')
    const members = ['a', 'b'].map((sourceId) => ({ sourceId, similarity: 1, addedBy: 'ai' as const }))
    createSongGroups(index, [{ id: 'grp_1', name: 'Suggested before', status: 'suggested', members }])
  })
  ask('c', '2026-03-21T10:00:00.000Z')
  const control = beforeEachTake(() => {
    ask('d', '2026-03-21T11:00:00.000Z')
    withIndex((index) => setRecordingState(index, 'a', 'deleted'))
  })
  expect(await processPendingWithGrouping(control)).toEqual({
    processed: 1,
    failed: 3,
    ids: ['c', 'd', 'b', 'e'],
    pendingCount: 5,
    phone: { published: 0, noWords: 0, failed: 0, left: 0 },
  })
  withIndex((index) => {
    expect(getTranscript(index, 'c')?.text).toBe(HEARD)
    expect(getTitleSuggestion(index, 'c')?.suggestedTitle).toContain(TITLE)
    expect(openProcessingRequestIds(index)).toEqual(['d'])
    expect(listSongGroups(index)).toEqual([])
  })
  // What failed is tried again only for whoever waits for it.
  expect(await processPendingWithGrouping()).toMatchObject({ ids: ['d'] })
})

test('what was recorded and asked for after a pass began comes next all the same', async () => {
  await makeMemos(['a', 'b', 'c'], [])
  const control = beforeEachTake(() => {
    recordMemo('just sung')
    ask('just sung', '2026-03-21T10:00:00.000Z')
  })
  expect(await processPendingWithGrouping(control)).toMatchObject({ ids: ['a', 'just sung', 'b', 'c'] })
})

test('a pass that is told to stop leaves the rest to the next', async () => {
  await makeMemos(['a', 'b', 'c'], [])
  const control = beforeEachTake(
    () => {},
    () => 'stop',
  )
  expect(await processPendingWithGrouping(control)).toMatchObject({ ids: ['a'], pendingCount: 3 })
  expect(await processPendingWithGrouping()).toMatchObject({ ids: ['b', 'c'] })
})

test('once setup is finished, a pass that began before it leaves the library to the user', async () => {
  await makeMemos(['a', 'b'], [])
  expect(await processPendingWithGrouping(beforeEachTake(() => writeLibraryHorizon()))).toMatchObject({
    ids: ['a'],
  })
})

test('where setup was finished while the clock was ahead, what is recorded now is taken up all the same', async () => {
  await makeMemos(['just sung'], [], new Date('2199-01-01T00:00:00Z'))
  writeLibraryHorizon(new Date('2200-01-01T00:00:00Z'))
  expect(await processPendingWithGrouping()).toMatchObject({ ids: ['just sung'] })
})

/** A pass in a process that doesn't outlive the first take whose words it wants. */
async function crashInPass() {
  const folder = makeTempFolder('pellucrane-killer-')
  onTestFinished(() => removeFolder(folder))
  vi.stubEnv('WHISPER_CPP_BIN', makeCommand(folder, 'whisper-cli', 'kill -KILL $PPID'))
  const url = new URL('./processPending.ts', import.meta.url)
  await expect(callInOwnProcess(url, 'processPendingWithGrouping')).rejects.toThrow()
  vi.unstubAllEnvs()
}

test('a take that was being written down when the app was killed gets its words first, whatever it had before', async () => {
  await makeMemos(['a', 'b', 'c'], ['b'])
  withIndex((index) => updateUserTitle(index, 'b', 'Mine'))
  await crashInPass()

  expect(await processPendingWithGrouping()).toMatchObject({ processed: 1, ids: ['b', 'c'] })
  withIndex((index) => {
    expect(getTranscript(index, 'b')?.text).toBe(HEARD)
    expect(getTitleSuggestion(index, 'b')?.suggestedTitle).toBe('Mine')
  })
})

test('words that the user cleared from a take they named are not written down again', async () => {
  await makeMemos(['a'], ['a'])
  withIndex((index) => updateUserTitle(index, 'a', 'Mine'))
  expect(await processPendingWithGrouping()).toMatchObject({ processed: 1, ids: ['a'] })
  withIndex((index) => {
    const title = updateUserTitle(index, 'a', 'Ours')
    // As the phone tells a title that was typed there.
    upsertSyncedTitleSuggestion(index, { ...title, transcript: null }, { force: true })
    withdrawTranscript(index, 'a')
  })
  expect(await processPendingWithGrouping()).toMatchObject({ ids: [] })
  expect(withIndex(listFinishedIds)).toEqual(new Set(['a']))
})

test('words that were cleared on another device are not written down again by a Mac that has yet to listen', async () => {
  await makeMemos(['a'], ['a'])
  withIndex((index) => {
    const typed = updateUserTranscript(index, 'a', [{ t: 0, text: 'Misheard' }])
    upsertSyncedTranscript(index, { ...typed, text: '', segments: [] }, { force: true })
  })
  expect(await processPendingWithGrouping()).toMatchObject({ processed: 1 })
  expect(withIndex((index) => getTranscript(index, 'a'))).toBeNull()
})

test('a take that the app crashes at each time waits for who asks again, and the next one follows', async () => {
  await makeMemos(['a', 'b'], ['a'])
  ask('a', '2026-03-21T10:00:00.000Z')
  await crashInPass()
  await crashInPass()
  expect(await processPendingWithGrouping()).toMatchObject({ ids: ['b'] })
  expect(withIndex((index) => getTitleSuggestion(index, 'a'))).toMatchObject({ status: 'failed' })
  ask('a', '2026-03-21T11:00:00.000Z')
  expect(await processPendingWithGrouping()).toMatchObject({ processed: 1, ids: ['a'] })
})

test('what failed for want of room waits for it: one try a pass, until all come out', async () => {
  await makeMemos(['a', 'b', 'c'], ['a', 'b', 'c'])
  const folder = makeTempFolder('pellucrane-full-')
  onTestFinished(() => removeFolder(folder))
  vi.stubEnv(
    'FFMPEG_PATH',
    makeCommand(folder, 'ffmpeg', 'echo "w0.wav: No space left on device" >&2; exit 1'),
  )
  expect(await processPendingWithGrouping()).toMatchObject({ failed: 3, ids: ['a', 'b', 'c'] })
  expect(await processPendingWithGrouping()).toMatchObject({ failed: 1, ids: ['a'] })
  vi.unstubAllEnvs()
  expect(await processPendingWithGrouping()).toMatchObject({ processed: 3, ids: ['b', 'c', 'a'] })
})

/** The process of the title model, which ends as soon as it's asked for a title. */
const startDyingProcess = () =>
  Object.assign(new EventEmitter(), {
    postMessage(this: EventEmitter) {
      this.emit('exit', 9)
    },
    kill: () => undefined,
  })

test('clips that could not be named, for want of a model or after a crash, are tried again until they have names', async () => {
  await makeMemos(['a'], ['a'])
  await processPendingWithGrouping()
  const audioPath = join(SYNCED_STORE_RECORDINGS_DIR, 'a.m4a')
  const cutClip = async () => {
    const parent = { sourceId: 'a', title: 'River', audioPath }
    return (await withIndex((index) => makeSnippet(index, parent, 0, 4))).snippet.sourceId
  }
  const passIds = async () => new Set((await processPendingWithGrouping()).ids)

  const model = localTitleModelStatus().path
  renameSync(model, `${model}.away`)
  const clips = new Set([await cutClip()])
  expect([await passIds(), await passIds()]).toEqual([clips, new Set()])
  renameSync(`${model}.away`, model)

  clips.add(await cutClip())
  setLocalTitleBackend(createUtilityTitleBackend({ fork: startDyingProcess }))
  onTestFinished(() => setLocalTitleBackend(null))
  expect(await passIds()).toEqual(clips)
  setLocalTitleBackend(null)
  expect([await passIds(), await passIds()]).toEqual([clips, new Set()])
  const titles = withIndex((index) => getTitleSuggestionsByIds(index, [...clips]))
  for (const id of clips) expect(titles.get(id)?.suggestedTitle).toContain(TITLE)
})

test('a memo that iCloud has brought only half of gets its words once it is whole', async () => {
  await makeMemos(['a'], ['a'])
  const path = join(SYNCED_STORE_RECORDINGS_DIR, 'a.m4a')
  const whole = readFileSync(path)
  writeFileSync(path, whole.subarray(0, whole.length / 2))
  expect(await processPendingWithGrouping()).toMatchObject({ failed: 1 })
  expect(await processPendingWithGrouping()).toMatchObject({ ids: [] })
  writeFileSync(path, whole)
  expect(await processPendingWithGrouping()).toMatchObject({ processed: 1, ids: ['a'] })
})

test('a take that is encoded while it is listened to has not failed, and is taken up again in the same pass', async () => {
  await makeMemos(['a'], ['a'])
  const take = join(WORKBENCH_TAKES_DIR, 'take-0a')
  mkdirSync(WORKBENCH_TAKES_DIR, { recursive: true })
  copyFileSync(join(SYNCED_STORE_RECORDINGS_DIR, 'a.m4a'), `${take}.wav`)
  const folder = makeTempFolder('pellucrane-encoder-')
  onTestFinished(() => removeFolder(folder))
  const encode = `case "$*" in *take-0a.wav*) mv '${take}.wav' '${take}.m4a';; esac`
  vi.stubEnv('FFMPEG_PATH', makeCommand(folder, 'ffmpeg', `${encode}; exec '${ffmpegBin()}' "$@"`))
  const { failed, ids } = await processPendingWithGrouping()
  vi.unstubAllEnvs()
  expect({ failed, ids }).toEqual({ failed: 0, ids: ['a', 'take:0a'] })
  expect(withIndex((index) => getTranscript(index, 'take:0a')?.text)).toBe(HEARD)
})

test('two processes never work on the library at once, and neither takes the other for one that crashed', async () => {
  await makeMemos(['a'], ['a'])
  const folder = makeTempFolder('pellucrane-turns-')
  onTestFinished(() => removeFolder(folder))
  const whisper = makeHeldCommand(folder, 'whisper-cli', `exec '${whisperCppBin()}' "$@"`)
  vi.stubEnv('WHISPER_CPP_BIN', whisper.path)
  const url = new URL('./processPending.ts', import.meta.url)
  const first = callInOwnProcess(url, 'processPendingWithGrouping')
  await whisper.hasBegun()
  vi.unstubAllEnvs()

  const stopped = await processPendingWithGrouping({ shouldStop: () => true })
  const second = processPendingWithGrouping()
  whisper.release()
  expect(await first).toMatchObject({ processed: 1, ids: ['a'] })
  expect([stopped, await second]).toMatchObject([{ ids: [] }, { ids: [], pendingCount: 0 }])
})

test('a song once taken for a loop gets a name after the next grouping, and nobody hears it again', async () => {
  await makeMemos(['a', 'b'], ['a', 'b'])
  await processPendingWithGrouping()
  const chorus = ['Run to the river', 'the night is long']
  withIndex((index) => {
    for (const id of ['a', 'b'])
      storeSungTake(index, id, [...chorus, ...chorus], { speechKind: 'hallucinated' })
    index
      .prepare('UPDATE title_suggestions SET suggested_title = ?')
      .run('Vocal take, words unclear — Mar 20')
    updateUserTitle(index, 'b', 'Mine')
  })
  recordMemo('c')
  // While another recording waits, the names do.
  const control = { shouldStop: () => false, isAwaited: () => true }
  expect(await processPendingWithGrouping(control)).toMatchObject({ ids: ['c'] })
  expect(withIndex((index) => getTranscript(index, 'a')?.speechKind)).toBe('hallucinated')
  expect(await processPendingWithGrouping()).toMatchObject({ ids: [] })
  const now = withIndex((index) =>
    ['a', 'b'].map((id) => [getTranscript(index, id), getTitleSuggestion(index, id)?.suggestedTitle]),
  )
  const words = { text: [...chorus, ...chorus].join('\n'), speechKind: 'speech' }
  expect(now).toMatchObject([
    [words, expect.stringContaining(TITLE)],
    [words, 'Mine'],
  ])
})

test('nothing is marked as failed while there is no model to write words down with', async () => {
  await makeMemos(['a'], [])
  removeFolder(join(WORKBENCH_HOME, 'models'))
  expect(await processPendingWithGrouping()).toMatchObject({ ids: [], pendingCount: 0 })
})
