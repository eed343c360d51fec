/*
 * Follows requests through being recorded, honoured, ignored and asked again, with one row for
 * each take. The times are UTC strings of one shape, so comparing them as text puts them in order
 * of time.
 */
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import {
  getProcessingRequest,
  listRequestedSourceIdsForSupply,
  markProcessingRequestHonoured,
  markProcessingRequestIgnored,
  openProcessingRequestIds,
  recordProcessingRequest,
} from './processingRequests.ts'

/**
 * The day has to be a single digit, as the zero before it is fixed.
 */
const ask = (sourceId: string, day: number, requestedBy = 'phone:1') => ({
  sourceId,
  requestedAt: `2026-03-0${day}T10:00:00.000Z`,
  requestedBy,
})

test('a request that is read again changes nothing; a later one opens it anew, whoever asks', () => {
  const index = openTestIndex()
  expect(recordProcessingRequest(index, ask('memo-1', 2))).toBe(true)
  markProcessingRequestHonoured(index, 'memo-1')
  // Only a strictly later time updates the row: day 2 again and day 1 both change nothing, so the
  // take stays honoured.
  expect(recordProcessingRequest(index, ask('memo-1', 2))).toBe(false)
  expect(recordProcessingRequest(index, ask('memo-1', 1))).toBe(false)
  expect(openProcessingRequestIds(index)).toEqual([])
  expect(recordProcessingRequest(index, ask('memo-1', 3, 'record-a-take'))).toBe(true)
  expect(getProcessingRequest(index, 'memo-1')).toEqual({
    ...ask('memo-1', 3, 'record-a-take'),
    honouredAt: null,
    ignoredReason: null,
  })
})

test('the oldest is asked first; what is settled is no longer open, but may still owe its sound', () => {
  const index = openTestIndex()
  // Recorded out of order on purpose: b comes first by its day, then a before c by id, as both
  // asked on day 2.
  for (const request of [ask('c', 2), ask('b', 1), ask('a', 2), ask('phone:1', 1), ask('done', 1)]) {
    recordProcessingRequest(index, request)
  }
  markProcessingRequestIgnored(index, 'phone:1', 'not_owned')
  markProcessingRequestHonoured(index, 'done', '2026-03-05T00:00:00.000Z')
  // Without a time this would write the present one, but a request that is already honoured keeps
  // its first time.
  markProcessingRequestHonoured(index, 'done')
  expect(openProcessingRequestIds(index)).toEqual(['b', 'a', 'c'])
  expect(listRequestedSourceIdsForSupply(index)).toEqual(['b', 'done', 'a', 'c'])
  expect(getProcessingRequest(index, 'done')?.honouredAt).toBe('2026-03-05T00:00:00.000Z')
})
