/*
 * Takes records from wireRecording, overrides a few fields and checks what toUiRecording makes of
 * them. The shared analysis and transcript are both ready, and the cases spread them to change a
 * status, an error or the segments. Between them they cover finished and untouched recordings, the
 * precedence of processing states, failures, silence and values the types don't allow.
 */
import { expect, test } from 'vitest'
import type { ApiAnalysis, ApiRecording, ApiTranscript } from '#shared/apiRecording.ts'
import { wireRecording } from '../testing/recordings.ts'
import type { ProcessingState } from './types.ts'
import { toUiRecording } from './uiRecording.ts'

const analysis: ApiAnalysis = {
  contentStyle: 'Sung',
  confidence: 0.8,
  description: null,
  components: [{ id: 'singing', label: 'Singing vocal', confidence: 0.8, frameFraction: 0.5 }],
  backgroundVoice: false,
  analyzedAt: '2026-03-06T08:00:00.000Z',
  status: 'ready',
  error: null,
  suggestedCategory: null,
}
const transcript: ApiTranscript = {
  segments: [{ t: 1, text: '(chorus) home' }],
  text: '(chorus) home',
  originalSegments: null,
  sampleStartSeconds: 0,
  sampleSeconds: 30,
  isPartial: false,
  userEdited: false,
  speechKind: 'lyrics',
  transcribedAt: '2026-03-06T08:01:00.000Z',
  status: 'ready',
  error: null,
}

test('a finished recording', () => {
  const recording = toUiRecording(
    wireRecording({ analysis, transcript, category: 'Song Sketch', categorySource: 'user', deleted: true }),
  )
  // The category comes from the record itself, the style from the analysis. As originalSegments is
  // null, the shown words stand in as the original too, and the null description gives way to a
  // line built from the style.
  expect(recording).toMatchObject({
    category: 'Song Sketch',
    contentStyle: 'Sung',
    trashed: true,
    processingState: 'ready',
    transcript: [{ t: 1, text: '[ chorus ] home' }],
    originalTranscript: [{ t: 1, text: '[ chorus ] home' }],
    transcriptMeta: { sampleStartSeconds: 0, sampleSeconds: 30, isPartial: false, speechKind: 'lyrics' },
    classification: {
      category: 'Song Sketch',
      categorySource: 'user',
      contentStyleSource: 'machine',
      contentDescription: 'Detected content style: Sung',
      components: analysis.components,
    },
  })
  // The key has to be absent, not merely false, which toMatchObject above wouldn't notice.
  expect(recording).not.toHaveProperty('wordsOnly')
})

test('one that nothing has looked at', () => {
  expect(toUiRecording(wireRecording())).toMatchObject({
    processingState: 'not_processed',
    transcript: null,
    originalTranscript: null,
    transcriptMeta: null,
    analyzedAt: null,
    classification: {
      contentDescription: 'Imported from Mac Voice Memos store — not yet classified',
      categorySource: 'machine',
    },
  })
})

const failed: ApiAnalysis = { ...analysis, status: 'failed' }

// The rows go by precedence: missing audio wins over a failed analysis, and that wins over ready
// words. Either a ready analysis or ready words is enough for 'ready', but a transcript with no
// segments or a failed status doesn't count as words.
test.each<[ProcessingState, Partial<ApiRecording>]>([
  ['audio_missing', { audioAvailable: false, analysis: failed, transcript }],
  ['failed', { analysis: failed, transcript }],
  ['ready', { analysis }],
  ['ready', { transcript }],
  ['not_processed', { transcript: { ...transcript, segments: [] } }],
  ['not_processed', { transcript: { ...transcript, status: 'failed' } }],
])('%s', (state, known) => {
  expect(toUiRecording(wireRecording(known)).processingState).toBe(state)
})

test('a failed analysis says why, if it knows', () => {
  const described = (error: string | null) =>
    toUiRecording(wireRecording({ analysis: { ...failed, error } })).classification.contentDescription
  expect(described('no sound')).toBe('Analysis failed: no sound')
  expect(described(null)).toBe('Analysis failed: unknown error')
})

test("the machine's words outlast a failed transcript", () => {
  const recording = toUiRecording(
    wireRecording({
      transcript: { ...transcript, status: 'failed', originalSegments: [{ t: 3, text: 'kept' }] },
    }),
  )
  // The failed status hides the current segments and the meta, while originalSegments is read
  // whatever the status.
  expect(recording).toMatchObject({
    transcript: null,
    originalTranscript: [{ t: 3, text: 'kept' }],
    transcriptMeta: null,
  })
})

test('silence is known about without being words', () => {
  const recording = toUiRecording(
    wireRecording({ transcript: { ...transcript, segments: [], speechKind: 'empty' } }),
  )
  // The meta stays for a ready transcript without segments, so silence can be told from a
  // recording that was never transcribed, where the meta is null.
  expect(recording).toMatchObject({ transcript: null, transcriptMeta: { speechKind: 'empty' } })
})

test('what no version of this page knows takes its default', () => {
  // The cast lets through what the types forbid. Nothing is converted or rounded: the string '4'
  // and the rating 7.5 become null, while the duration of -3 is raised to 0.
  const odd = {
    ...wireRecording({ category: 'Podcast', rating: 7.5, durationSeconds: -3 }),
    analysis: { ...analysis, contentStyle: 'Yodelled' },
    trimStartSeconds: '4',
    tags: null,
    note: undefined,
    familyTakesUsed: undefined,
  } as unknown as ApiRecording
  expect(toUiRecording(odd)).toMatchObject({
    category: 'Uncategorized',
    contentStyle: 'Unknown',
    rating: null,
    durationSeconds: 0,
    trimStartSeconds: null,
    tags: [],
    note: '',
    familyTakesUsed: 1,
  })
})
