/*
 * Asks small made-up stores for the titles, date and length of a recording, and whether a title
 * has arrived or belongs to another one. An unknown recording and a missing store have to give the
 * same empty answers.
 */
import { expect, test } from 'vitest'
import { makeMemoStore } from '../../../test/memoStore.ts'
import {
  isTitleOfAnother,
  readSyncedStoreFindCandidates,
  readSyncedStoreRecordingMeta,
  readSyncedStoreTitle,
  readSyncedStoreTitleCandidates,
  titlePersistedInSyncedStore,
} from './readStoreTitles.ts'

const STAMP = '2026-07-25T15:44:06Z'

test('what the store says of a recording while Voice Memos works on it', async () => {
  await makeMemoStore(['New Recording 2', ' Harbour '], { customLabel: STAMP })
  expect(readSyncedStoreTitle('memo-1')).toBe(' Harbour ')
  expect(readSyncedStoreTitleCandidates('memo-0')).toEqual(['New Recording 2', STAMP])
  expect(readSyncedStoreFindCandidates('memo-1')).toEqual(['Harbour', STAMP])
  expect(readSyncedStoreRecordingMeta('memo-1')).toEqual({
    dateIso: '2025-12-31T23:59:00.000Z',
    durationSeconds: 1.5,
  })
  const isStored = (title: string) => titlePersistedInSyncedStore('memo-1', title)
  // The title asked for is trimmed, so ' Harbour' is found, while case counts and a blank one
  // matches nothing.
  expect([' Harbour', STAMP, 'harbour', ' '].map(isStored)).toEqual([true, true, false, false])
  // Harbour is the name of memo-1, so it's another's only when asked on behalf of memo-0.
  expect(['memo-0', 'memo-1'].map((id) => isTitleOfAnother(id, 'Harbour'))).toEqual([true, false])
})

test('a recording that the store does not have, and a Mac without a store', async () => {
  const answers = () => [
    readSyncedStoreTitle('memo-9'),
    readSyncedStoreFindCandidates('memo-9'),
    readSyncedStoreRecordingMeta('memo-9'),
    titlePersistedInSyncedStore('memo-9', 'Harbour'),
  ]
  const nothing = [null, [], { dateIso: null, durationSeconds: null }, false]
  expect(answers()).toEqual(nothing)
  await makeMemoStore(['Harbour'])
  expect(answers()).toEqual(nothing)
})
