/*
 * Checks that recording the same audio twice leaves one entry, with the later size.
 */
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { listSuppliedAudio, recordSuppliedAudio } from './suppliedAudio.ts'

test('audio supplied again is known by its latest size', () => {
  const index = openTestIndex()
  recordSuppliedAudio(index, { sourceId: 'take:a', sizeBytes: 10 })
  recordSuppliedAudio(index, { sourceId: 'take:a', sizeBytes: 20 })
  // The time comes from the real clock, so only its ISO form is compared.
  expect([...listSuppliedAudio(index)]).toEqual([
    [
      'take:a',
      { sourceId: 'take:a', sizeBytes: 20, suppliedAt: expect.stringMatching(/^\d{4}-.*\.\d{3}Z$/) },
    ],
  ])
})
