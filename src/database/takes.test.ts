import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import type { WritableIndex } from './access.ts'
import { getTake, listTakes, nextTakeNumber, registerTake, setTakeFamilyName } from './takes.ts'

const record = (index: WritableIndex, sourceId: string, recordedFromSourceId: string, familyTitle?: string) =>
  registerTake(index, {
    sourceId,
    recordedFromSourceId,
    recordedAt: '2026-01-01T00:00:00.000Z',
    ...(familyTitle === undefined ? {} : { familyTitle }),
  })

test('a take of a take joins the family of the original, with its title', () => {
  const index = openTestIndex()
  expect(nextTakeNumber(index, 'song')).toBe(2)
  expect(record(index, 'take:a', 'song', 'Blue Door')).toMatchObject({ takeNumber: 2, familyName: null })
  expect(nextTakeNumber(index, 'take:a')).toBe(3)
  expect(record(index, 'take:b', 'take:a')).toEqual({
    sourceId: 'take:b',
    familySourceId: 'song',
    recordedFromSourceId: 'take:a',
    takeNumber: 3,
    familyTitle: 'Blue Door',
    recordedAt: '2026-01-01T00:00:00.000Z',
    familyName: null,
  })
  expect(nextTakeNumber(index, 'song')).toBe(4)
  expect(nextTakeNumber(index, 'other')).toBe(2)
})

test('a registered take keeps its family, number and name', () => {
  const index = openTestIndex()
  record(index, 'take:a', 'song', 'Blue Door')
  setTakeFamilyName(index, 'take:a', 'Red Door — Take 2', 'Red Door')
  const stored = getTake(index, 'take:a')
  expect(stored).toMatchObject({ familyName: 'Red Door — Take 2', familyTitle: 'Red Door' })
  expect(record(index, 'take:a', 'other', 'Other')).toEqual(stored)
  expect(listTakes(index)).toEqual(new Map([['take:a', stored]]))
})
