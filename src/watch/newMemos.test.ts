/*
 * Runs the watcher on a made-up memo library to see that each memo is worked on once, even one
 * recorded during a pass, and checks separately that reading the store doesn't count as a change.
 * The first test follows progress by polling the index, as the watcher works in the background.
 */
import { expect, onTestFinished, test } from 'vitest'
import { HEARD, makeMemoLibrary, TITLE } from '../../test/memoLibrary.ts'
import { recordMemo } from '../../test/recordMemo.ts'
import { isProcessed } from '../database/progress.ts'
import { getTitleSuggestion } from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { processPendingWithGrouping } from '../processing/processPending.ts'
import {
  SYNCED_STORE_RECORDINGS_DIR,
  SyncedStoreSource,
  syncedStoreDbPath,
} from '../voice-memos/syncedStore.ts'
import { startWatcherDaemon } from './daemon.ts'
import { mereReadsOf } from './databaseLog.ts'

test('a memo gets its words and its title soon after it was recorded, and so does one that comes meanwhile', async () => {
  await makeMemoLibrary(['old'])
  const worked: string[] = []
  let meanwhile: (() => void) | undefined
  const watcher = startWatcherDaemon({
    debounceMs: 200,
    async onProcess(control) {
      // The hook is cleared after its first call, so one memo is recorded from inside a running
      // pass and later checks add no more.
      const shouldStop = () => {
        meanwhile?.()
        meanwhile = undefined
        return control.shouldStop()
      }
      worked.push(...(await processPendingWithGrouping({ shouldStop })).ids)
    },
  })
  onTestFinished(async () => {
    watcher.stop()
    // A pass still under way could otherwise write to the library while its folder is being
    // removed.
    await watcher.whenIdle()
    removeFolder(WORKBENCH_HOME)
  })
  const isDone = (id: string) => () => withIndex((index) => isProcessed(index, id))
  await expect.poll(isDone('old')).toBe(true)
  recordMemo('new')
  meanwhile = () => recordMemo('meanwhile')
  await expect.poll(isDone('new')).toBe(true)
  await expect.poll(isDone('meanwhile')).toBe(true)
  // The index may show a memo as processed before onProcess has pushed its id, so the list is
  // complete only once the pass has ended.
  await watcher.whenIdle()
  expect(worked.toSorted()).toEqual(['meanwhile', 'new', 'old'])
  withIndex((index) => {
    expect(getTranscript(index, 'new')?.text).toBe(HEARD)
    expect(getTitleSuggestion(index, 'meanwhile')?.suggestedTitle).toContain(TITLE)
  })
})

test('to read the store is no change of it', async () => {
  await makeMemoLibrary(['one'])
  // The first facts about the log are taken here, so this must come before the read it is to
  // judge.
  const isMereRead = mereReadsOf(`${syncedStoreDbPath(SYNCED_STORE_RECORDINGS_DIR)}-wal`)
  const read = () => new SyncedStoreSource().listRecordings()
  await read()
  expect(isMereRead()).toBe(true)
  recordMemo('two')
  // With the log gone there are no facts to compare and no size of zero, so the answer is false.
  expect(isMereRead()).toBe(false)
  // Whoever wrote last took the log away. A reader makes a new one.
  expect(await read()).toHaveLength(2)
  // An empty log counts as a mere read even though there was none at the last look.
  expect(isMereRead()).toBe(true)
})
