/*
 * Gives five recordings a title in the index and offers them to a `push` that answers from a
 * prepared list. The counts in the report show how far a run gets before the limit or a missing
 * permission ends it.
 */
import { expect, test } from 'vitest'
import { updateUserTitle } from '../../database/titleSuggestions.ts'
import { withIndex } from '../../database/withIndex.ts'
import { writeSettings } from '../../settings/settings.ts'
import { SYNCED_STORE_DEVICE_ID } from '../../shared/sourceIds.ts'
import type { VoiceMemoRecord } from '../types.ts'
import { resyncPendingTitles } from './titleResync.ts'
import type { TitlePushOutcome } from './titleSync.ts'

const memo = (sourceId: string): VoiceMemoRecord => ({
  sourceId,
  deviceId: SYNCED_STORE_DEVICE_ID,
  title: 'New Recording',
  recordedAt: null,
  durationSeconds: null,
  originalRelativePath: null,
  resolvedBackupPath: null,
  fileSizeBytes: null,
  deleted: null,
  rawMetadata: {},
})

test('names are offered up to a limit, and no more once the permission turns out to be missing', async () => {
  writeSettings({ syncTitlesToPhone: true })
  const ids = ['a', 'b', 'c', 'd', 'e']
  withIndex((index) => ids.map((id) => updateUserTitle(index, id, `Song ${id}`)))
  const resync = (limit: number, outcomes: TitlePushOutcome[]) =>
    resyncPendingTitles(withIndex, async () => ids.map(memo), {
      limit,
      // Once the prepared outcomes are used up, each further push counts as queued.
      push: () => outcomes.shift() ?? { result: 'queued' },
    })
  const refused = { result: 'failed', error: 'not_authorized: Accessibility permission required.' } as const
  // An ordinary failure doesn't stop the run: one failed, one synced and two queued make the four
  // allowed, while all five count as candidates.
  expect(await resync(4, [{ result: 'failed', error: 'ambiguous' }, { result: 'synced' }])).toMatchObject({
    ...{ candidates: 5, attempted: 4, synced: 1, queued: 2, failed: 1, stoppedForAuth: false },
  })
  // The refusal comes second, so two are attempted although four were allowed, and the refused one
  // is still reported.
  expect(await resync(4, [{ result: 'queued' }, refused])).toMatchObject({
    ...{ candidates: 5, attempted: 2, synced: 0, queued: 1, failed: 1, stoppedForAuth: true },
    items: [
      { sourceId: 'a', title: 'Song a' },
      { sourceId: 'b', ...refused },
    ],
  })
})
