import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { setRecordingLabels } from './labels.ts'
import { upsertTranscript } from './machineTranscripts.ts'
import { listTitleCorrections } from './titleCorrections.ts'
import { updateUserTitle, upsertTitleSuggestion } from './titleSuggestions.ts'

test('corrections show what the user made of the machine’s titles, latest first', () => {
  const index = openTestIndex()
  const provenance = {
    sampleStartSeconds: 0,
    sampleSeconds: 10,
    transcribeBackend: 'whisper',
    transcribeModel: 'small',
    status: 'ready' as const,
    error: null,
  }
  const machine = (sourceId: string, suggestedTitle: string) =>
    upsertTitleSuggestion(index, {
      ...provenance,
      sourceId,
      originalTitle: null,
      suggestedTitle,
      transcript: ` the\n title's\t${'own '.repeat(40)}`,
      llmProvider: null,
      llmModel: null,
      latencyMs: 0,
      estimatedCostUsd: 0,
    })
  machine('first', 'Song about rain')
  machine('second', ' Guitar idea ')
  machine('unchanged', 'Kept')
  machine('only spaces', 'Kept ')
  updateUserTitle(index, 'first', 'Rain')
  updateUserTitle(index, 'second', 'Riff in D')
  updateUserTitle(index, 'only spaces', 'Kept')
  updateUserTitle(index, 'never titled', 'Mine alone')
  for (const [id, time] of [
    ['first', '2026-05-01T10:00:00.000Z'],
    ['second', '2026-05-02T10:00:00.000Z'],
  ])
    index.prepare('UPDATE title_suggestions SET suggested_at = ? WHERE source_id = ?').run(time, id)
  upsertTranscript(index, { ...provenance, sourceId: 'second', text: ' ', segments: [], isPartial: false })
  setRecordingLabels(index, [
    { sourceId: 'first', category: 'Lyrics' },
    { sourceId: 'second', rating: 3 },
  ])

  const [second, first, ...others] = listTitleCorrections(index, { limit: 10 })
  expect(others).toEqual([])
  expect(second).toEqual({
    sourceId: 'second',
    machineTitle: 'Guitar idea',
    userTitle: 'Riff in D',
    transcriptExcerpt: null,
    category: null,
  })
  expect(first).toMatchObject({ userTitle: 'Rain', category: 'Lyrics' })
  expect(first?.transcriptExcerpt).toMatch(/^the title's own own .{100}$/)

  const ids = (limit: number, excludeSourceId?: string) =>
    listTitleCorrections(index, { limit, excludeSourceId }).map((correction) => correction.sourceId)
  expect([ids(1.7), ids(0), ids(-1), ids(5, 'second')]).toEqual([['second'], [], [], ['first']])
})
