/*
 * Runs whole batches over real audio files and a real index, and checks the events reported, the
 * totals returned and what is stored afterwards. The helper below turns events into short strings,
 * so a run's order can be compared at a glance, and hands each event on to the test. Tests step in
 * through that hook: they cancel, resume, delete or edit while the run is under way. The audio is
 * made once for all tests, but the index is removed before each, so within a test a later run
 * builds on what an earlier one stored.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { writeMemoFile } from '../../scripts/sample-library/memoFile.ts'
import { SAMPLE_RATE } from '../../scripts/sample-library/sounds.ts'
import { recordingOf } from '../../test/apiServer.ts'
import { HEARD, installModels, TITLE } from '../../test/memoLibrary.ts'
import { registerProFeatures } from '../app/proFeatures.ts'
import { getAnalysis } from '../database/analyses.ts'
import { listAppleNoteLinksByNote } from '../database/appleNoteLinks.ts'
import { upsertAppleNote } from '../database/appleNotes.ts'
import { setRecordingState } from '../database/recordingState.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { RunControl } from '../runtime/runControl.ts'
import { fileStemForSourceId } from '../shared/sourceIds.ts'
import { unloadLocalTitleModel } from '../title/askTitleModel.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import type { BatchRunProgress } from './batchProgress.ts'
import { type BatchRunOptions, namedTake, runBatchAnalyzeBySize } from './batchRun.ts'

const folder = makeTempFolder('batch-run-test-')
const audio = (name: string) => join(folder, `${name}.m4a`)

beforeAll(async () => {
  installModels()
  // The two lengths lie on either side of the 60 second bound, so their takes fall into different
  // tiers.
  for (const seconds of [5, 61]) {
    // 2000 radians a second make a tone of about 318 Hz; its peak of 9000 stays well inside the
    // 16-bit range.
    const tone = Int16Array.from(
      { length: seconds * SAMPLE_RATE },
      (_, sample) => 9000 * Math.sin((2000 * sample) / SAMPLE_RATE),
    )
    await writeMemoFile(audio(`${seconds}`), tone, 'm4a')
  }
  // Plain text under an audio file's name, for the take that cannot be read.
  writeFileSync(audio('broken'), 'No sound')
})
beforeEach(() => {
  // SQLite may keep recent writes in the files ending in -wal and -shm, so they have to go
  // together with the database itself.
  for (const tail of ['', '-wal', '-shm']) removeFolder(`${WORKBENCH_INDEX_DB_PATH}${tail}`)
})
afterAll(async () => {
  await unloadLocalTitleModel()
  removeFolder(folder)
})

/**
 * The file can be chosen apart from the length, which lets a take of 5 seconds point at the broken
 * one. The title counts as no name of its own, so these takes are given one.
 */
const memo = (sourceId: string, seconds = 5, file = `${seconds}`) =>
  recordingOf(sourceId, {
    title: 'New Recording 4',
    durationSeconds: seconds,
    originalRelativePath: `${sourceId}.m4a`,
    resolvedBackupPath: audio(file),
    fileSizeBytes: 100,
  })

/**
 * Null stands for what is not stored, so a test can tell an untouched take from one that failed.
 */
const stored = (sourceId: string) =>
  withIndex((index) => ({
    heard: getAnalysis(index, sourceId)?.status ?? null,
    words: getTranscript(index, sourceId)?.text ?? null,
    title: getTitleSuggestion(index, sourceId)?.suggestedTitle ?? null,
  }))

/** Runs, and tells what was reported, each event in a word or two. */
async function run(options: Partial<BatchRunOptions>, onEvent = (_: BatchRunProgress) => {}) {
  const events: string[] = []
  const result = await runBatchAnalyzeBySize({
    recordings: [],
    percent: 100,
    ...options,
    // Comes after the spread options, so it takes the place of an onProgress passed in them; tests
    // use onEvent instead.
    onProgress: (event) => {
      const { phase } = event
      // Events about a step within a take are left out of the list, but still reach onEvent. The
      // others read like "item 1/2 a", or "titles 0/2" where no take is named.
      if (!('currentStep' in event)) {
        const place = 'index' in event ? ` ${event.index}/${event.total}` : ''
        events.push(`${phase}${place}${'sourceId' in event ? ` ${event.sourceId}` : ''}`)
      }
      onEvent(event)
    },
  })
  return { result, events }
}

test('short takes are finished before the long ones, and what the user types while the run waits stands', async () => {
  const control = new RunControl()
  const etas: (number | null)[] = []
  // The long take is passed first and b before a, so the expected order cannot come from the order
  // given.
  const { result, events } = await run(
    { recordings: [memo('long', 61), memo('b'), memo('a')], pauseBetweenTiers: true, control },
    (event) => {
      // b is the last of its tier to be listened to, and its event carries no estimate at all. The
      // first finished title does carry one.
      if (event.phase === 'item' && event.sourceId === 'b') expect(event).not.toHaveProperty('etaSeconds')
      if (event.phase === 'titles' && 'index' in event && event.index === 1) {
        expect(event).toHaveProperty('etaSeconds')
      }
      if (event.phase !== 'awaiting') return
      expect(event.nextTier).toMatchObject({ label: '1–3 min', fileCount: 1, totalDurationSeconds: 61 })
      etas.push(event.nextTier.etaSeconds)
      // Written during the pause, after the short takes are done and before the long one is begun.
      // The run must then leave both the title and the words alone.
      withIndex((index) => {
        updateUserTitle(index, 'long', 'My own title')
        updateUserTranscript(index, 'long', [{ t: 0, text: 'My own words' }])
      })
      // Put off until the callback has returned, because the run counts as paused only by then.
      // Without the resume it would go on waiting.
      setImmediate(() => {
        expect(control.paused).toBe(true)
        control.resume()
      })
    },
  )
  expect(events).toEqual([
    'start',
    ...['item 1/2 a', 'item 2/2 b', 'titles 0/2', 'titles 1/2 a', 'titles 2/2 b'],
    'awaiting',
    ...['item 1/1 long', 'titles 0/1'],
    'grouping',
    'done',
  ])
  // One entry means one pause: none follows the last tier.
  expect(etas).toEqual([expect.any(Number)])
  // All three are listened to, but only two are queued for titles, as the long take got its own
  // from the user.
  expect(result).toMatchObject({ okCount: 3, queued: 3, titleQueued: 2, titledIds: ['a', 'b'] })
  const title = expect.stringContaining(TITLE)
  expect(stored('a')).toEqual({ heard: 'ready', words: HEARD, title })
  expect(stored('long')).toEqual({ heard: 'ready', words: 'My own words', title: 'My own title' })

  // Both are finished, so a second run has nothing to do and reports no grouping either.
  expect((await run({ recordings: [memo('a'), memo('b')] })).events).toEqual(['start', 'done'])
})

/** A note with the words that are heard in each take, and the takes it's linked to. */
function storeNote() {
  // The heard words stand in the note twice with another line between, which gives each take text
  // to match.
  withIndex((index) =>
    upsertAppleNote(index, {
      noteId: 'note',
      title: null,
      bodyText: [HEARD, 'And nobody was there to see', HEARD].join('\n'),
      folder: 'iCloud / Lyrics',
      createdAt: null,
      modifiedAt: null,
      syncedAt: '2026-02-01T00:00:00.000Z',
      lyricVerdict: 'lyrics',
    }),
  )
  // Returns a reader and not a list, so each call shows the links as they are at that moment.
  return () =>
    withIndex((index) => listAppleNoteLinksByNote(index, ['note']).get('note'))?.map((link) => link.targetId)
}

test('a cancelled run keeps what is finished, and leaves the take in hand for the next run', async () => {
  const linkedTakes = storeNote()
  const control = new RunControl()
  // c has a name of its own, which is kept: it needs words but no suggested title.
  const recordings = [memo('a'), memo('b'), { ...memo('c'), title: 'Low Tide' }]
  // The cancel comes one turn after the event for a, while b is in hand. b must then leave no
  // trace in the index, not even a failure.
  const first = await run({ recordings, control }, (event) => {
    // The next take is being listened to by then.
    if (event.phase === 'item') setImmediate(() => control.cancel())
  })
  expect(first.events).toEqual(['start', 'item 1/3 a', 'done'])
  expect(first.result).toMatchObject({ cancelled: true, analyzedIds: ['a'], titledIds: [] })
  expect(stored('b')).toEqual({ heard: null, words: null, title: null })

  const second = new RunControl()
  // Only b and c are left to listen to, but all three still lack words, hence 2 in the item events
  // and 3 in the titles. The cancel strikes while b is being written down.
  const { result, events } = await run({ recordings, control: second }, (event) => {
    if ('currentStep' in event && event.currentStep === 'transcribing' && event.sourceId === 'b')
      second.cancel()
  })
  expect(events).toEqual(['start', 'item 1/2 b', 'item 2/2 c', 'titles 0/3', 'titles 1/3 a', 'done'])
  // Being cancelled does not count b as failed. a was finished before and is linked to the note
  // already.
  expect(result).toMatchObject({ cancelled: true, titledIds: ['a'], titleFailedCount: 0 })
  expect(linkedTakes()).toEqual(['a'])
  // What was heard in b was stored before the cancel and stays, so the next run only has to write
  // it down and name it.
  expect(stored('b')).toEqual({ heard: 'ready', words: null, title: null })

  // A name that is kept is no reason to go without words.
  expect((await run({ recordings })).result).toMatchObject({ queued: 0, titledIds: ['b', 'c'] })
  // c gets its words, and no title is suggested over its own name.
  expect(stored('c')).toEqual({ heard: 'ready', words: HEARD, title: null })
  expect(linkedTakes()).toEqual(['a', 'b', 'c'])
})

test('what the user deletes while a run goes on is left alone from then on', async () => {
  const { events } = await run({ recordings: [memo('a'), memo('b'), memo('c')] }, (event) => {
    // Lets through just the two events that finish a step for a. The first deletes b before it is
    // listened to, the second deletes c before it is written down.
    if (!('index' in event && 'sourceId' in event && event.sourceId === 'a')) return
    const deleted = event.phase === 'item' ? 'b' : 'c'
    withIndex((index) => setRecordingState(index, deleted, 'deleted'))
  })
  // Numbers stay as planned: b is passed over, so c is still 3 of 3, and the titles still count
  // three.
  expect(events).toEqual([
    'start',
    ...['item 1/3 a', 'item 3/3 c', 'titles 0/3', 'titles 1/3 a'],
    'grouping',
    'done',
  ])
  expect(stored('b')).toEqual({ heard: null, words: null, title: null })
  // What was stored before the deletion is kept.
  expect(stored('c')).toEqual({ heard: 'ready', words: null, title: null })
})

test('each take is sent on as soon as it has its title, and one that cannot be sent stops nothing', async () => {
  const routed: string[] = []
  registerProFeatures({
    handleApiRoute: async () => false,
    routeProcessedRecording: async (_, recording) => {
      const { sourceId } = recording as VoiceMemoRecord
      // Gives the run time to move on to b, in case it did not wait for the sending of a.
      await sleep(20)
      // Notes which takes have a title once the wait is over. The array turns into text joined by
      // commas, as in "b: a,b".
      routed.push(`${sourceId}: ${['a', 'b'].filter((id) => stored(id).title !== null)}`)
      throw new Error('No way there')
    },
  })
  const { result } = await run({ recordings: [memo('a'), memo('b')] })
  // "a: a" shows that b had no title yet when a was sent. Both sendings throw, and still both
  // titles count as done.
  expect(routed).toEqual(['a: a', 'b: a,b'])
  expect(result).toMatchObject({ titleOkCount: 2, cancelled: false })
})

test('a take whose sound cannot be read fails alone', async () => {
  const failures: string[] = []
  const { result } = await run({ recordings: [memo('a', 5, 'broken'), memo('b')] }, (event) => {
    if (event.phase === 'item' && !event.ok) failures.push(event.sourceId)
  })
  expect(failures).toEqual(['a'])
  // The broken take counts as failed twice, once for listening and once for its title, while b
  // succeeds at both.
  expect(result).toMatchObject({ okCount: 1, failedCount: 1, titleOkCount: 1, titleFailedCount: 1 })
  expect(stored('a')).toMatchObject({ heard: 'failed', title: null })
})

// A date standing in the title's place gives way to the name in the metadata. A title that is only
// a default with a date still keeps the file's name out. With no title at all, the file's name is
// used.
test.each([
  ['memo', { rawMetadata: { ZENCRYPTEDTITLE: 'Low tide' }, title: '2026-03-05T20:15:00Z' }, 'Low tide'],
  ['rec:1', { title: 'New Recording, Mar 5, 2026, 8:15 PM' }, undefined],
  ['phone:1', { title: null }, 'phone-1'],
])('%s is told by a name from its file only when it has no title', (sourceId, facts, currentTakeName) => {
  // The stem of "phone:1" is "phone-1", which is the name expected in the last case.
  const originalRelativePath = `${fileStemForSourceId(sourceId)}.m4a`
  const take = namedTake(recordingOf(sourceId, { ...facts, originalRelativePath }))
  expect(take.currentTakeName).toBe(currentTakeName)
})
