import { expect, onTestFinished, test, vi } from 'vitest'
import type { ProcessStreamEvent } from '#shared/processing.ts'
import { library } from '../testing/library.ts'
import { recording } from '../testing/recordings.ts'
import { libraryReducer } from './libraryReducer.ts'
import type { LibraryAction } from './libraryState.ts'
import { isReprocessing, reprocess, reprocessing } from './reprocess.ts'

const heard = {
  contentStyle: 'Yodelled',
  confidence: 0.9,
  description: null,
  components: [],
  backgroundVoice: false,
  analyzedAt: '',
  status: 'ready',
  error: null,
  suggestedCategory: null,
} as const

const result = (known: object): ProcessStreamEvent => ({
  type: 'result',
  id: '',
  analysis: heard,
  suggestedTitle: 'Harbour',
  titleUserEdited: false,
  titleOk: true,
  titleError: null,
  phoneSync: null,
  ...known,
})

/** The lines that the server answers with for each recording. */
type Answers = Record<string, readonly (ProcessStreamEvent | string)[]>

function openLibrary(answers: Answers) {
  const done: string[] = []
  vi.stubGlobal('fetch', async (url: string) => {
    const [, id = ''] = /recordings\/(.*)\/process/.exec(url) ?? []
    done.push(id)
    const lines = answers[id]?.map((line) => (typeof line === 'string' ? line : JSON.stringify(line)))
    return new Response(lines?.map((line) => `${line}\n`).join(''))
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  let state = library(Object.keys(answers).map((id) => recording(id)))
  const store = {
    dispatch: (action: LibraryAction) => {
      state = libraryReducer(state, action)
    },
    editsSaved: async () => void done.push('saved'),
    refresh: async () => void done.push('refreshed'),
  }
  return { store, done, recordings: () => state.recordings }
}

test('one after another, whatever becomes of those before', async () => {
  const { store, done, recordings } = openLibrary({
    A: [{ type: 'progress', phase: 'titling', percent: 92, message: null }, '{"type', result({})],
    B: [{ type: 'error', error: 'Audio file missing' }],
    C: [result({ titleOk: false, suggestedTitle: null, titleError: 'No model' })],
    D: [],
  })
  await reprocess(['A', 'B', 'C', 'D'], store)
  expect(done).toEqual(['saved', 'A', 'saved', 'B', 'saved', 'C', 'saved', 'D', 'refreshed'])
  expect(recordings().map(({ title, processingState }) => [title, processingState])).toEqual([
    ['Harbour', 'ready'],
    ['Night drive', 'failed'],
    ['Night drive', 'ready'],
    ['Night drive', 'failed'],
  ])
  expect(recordings()[0]?.classification.contentDescription).toBe('Detected content style: Yodelled')
  expect([...reprocessing.get().errors]).toEqual([
    ['B', 'Audio file missing'],
    ['C', 'No model'],
    ['D', 'Process stream ended without a result'],
  ])
})

test('what is asked for meanwhile comes after the rest, and nothing twice', async () => {
  const { store, done } = openLibrary({ A: [result({})], B: [result({})] })
  const first = reprocess(['A'], store)
  await reprocess(['A', 'B'], store)
  expect(isReprocessing('B')).toBe(true)
  await first
  expect(done).toEqual(['saved', 'A', 'saved', 'B', 'refreshed'])
  expect(isReprocessing('B')).toBe(false)
})
