import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { failedAnalysis } from '../analysis/analysisRows.ts'
import { upsertAnalysis } from '../database/analyses.ts'
import { listHeardKinds } from '../database/heardKinds.ts'
import { setRecordingLabels } from '../database/labels.ts'
import { updateUserTitle } from '../database/titleSuggestions.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { tallyTakes } from './firstUseCounts.ts'
import { takeOutcomes } from './takeOutcomes.ts'

test('takes are counted by what is heard in them, and told by it once they are done', () => {
  const index = openTestIndex()
  const takes: Record<string, string[]> = {
    'sung over a guitar': ['Sung', 'guitar', 'Keepers'],
    'talked over drums': ['spoken', 'drums'],
    played: ['keyboard'],
    'of the old kind': ['text', 'My band'],
    'with words': [],
    'not done': ['sung'],
    'never heard': ['music'],
  }
  setRecordingLabels(
    index,
    Object.entries(takes).map(([sourceId, tags]) => ({ sourceId, tags })),
  )
  for (const id of Object.keys(takes)) if (id !== 'not done') updateUserTitle(index, id, 'River')
  upsertAnalysis(index, failedAnalysis('never heard', new Error('No sound')))
  for (const id of ['with words', 'without labels']) {
    updateUserTranscript(index, id, [{ t: 0, text: 'We walked' }], { speechKindIfNew: 'lyrics' })
  }

  const ids = [...Object.keys(takes), 'without labels']
  expect(tallyTakes(listHeardKinds(index, ids))).toEqual({
    songs: 2,
    spokenIdeas: 1,
    instrumentals: 1,
    lyricsFound: 1,
  })
  const done = (kind: string | null) => ({ outcome: 'processed', kind })
  const failed = { outcome: 'failed', kind: null }
  expect(Object.fromEntries(takeOutcomes(index, ids))).toEqual({
    'sung over a guitar': done('Sung'),
    'talked over drums': done('Spoken'),
    played: done('Instrumental'),
    'of the old kind': done(null),
    'with words': done(null),
    'not done': failed,
    'never heard': failed,
    'without labels': failed,
  })
})
