/*
 * Checks the storing and listing of clips against a test index: their order, which parent they
 * belong to, and what a second insert under the same id changes.
 */
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import {
  getSnippet,
  insertSnippet,
  listSnippets,
  listSnippetsForParent,
  type SnippetRow,
} from './snippets.ts'

const clip = (sourceId: string, startSeconds: number): SnippetRow => ({
  sourceId,
  parentSourceId: 'song',
  parentTitle: 'Blue Door',
  parentRecordedAt: null,
  startSeconds,
  endSeconds: startSeconds + 2.5,
  createdAt: '2026-01-01T00:00:00.000Z',
})

test('clips list in the order they sound in their parent', () => {
  const index = openTestIndex()
  for (const row of [clip('snip:b', 30), clip('snip:a', 4.25)]) insertSnippet(index, row)
  // Starts at 0, so it would come first if the listing below did not keep to one parent.
  insertSnippet(index, { ...clip('snip:c', 0), parentSourceId: 'other' })
  expect(listSnippetsForParent(index, 'song')).toEqual([clip('snip:a', 4.25), clip('snip:b', 30)])
  expect([...listSnippets(index).keys()].sort()).toEqual(['snip:a', 'snip:b', 'snip:c'])
})

test('a clip stored again keeps the time it was made', () => {
  const index = openTestIndex()
  insertSnippet(index, clip('snip:a', 1))
  insertSnippet(index, {
    ...clip('snip:a', 9),
    parentTitle: 'Red Door',
    createdAt: '2026-02-02T00:00:00.000Z',
  })
  // The start moves from 1 to 9 and the end from 3.5 to 11.5, while createdAt stays in January:
  // the upsert leaves that column out.
  expect(getSnippet(index, 'snip:a')).toEqual({ ...clip('snip:a', 9), parentTitle: 'Red Door' })
})
