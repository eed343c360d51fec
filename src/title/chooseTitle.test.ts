import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { recordingOf } from '../../test/apiServer.ts'
import { logger } from '../diagnostics/logger.ts'
import type { SpeechKind } from '../shared/transcript.ts'
import { chooseTitle } from './chooseTitle.ts'
import { inProcessTitleBackend } from './inProcessTitleBackend.ts'
import { setLocalTitleBackend, titleModelUnloadDeadline, unloadLocalTitleModel } from './localModel.ts'
import type { Take } from './take.ts'
import type { TitleModelRequest } from './titleBackend.ts'
import { localTitleModelStatus } from './titleModelFile.ts'

const { path } = localTitleModelStatus()
const asked: TitleModelRequest[] = []
let answer = ''

beforeEach(() => {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, 'a model')
  setLocalTitleBackend({
    ...inProcessTitleBackend,
    async title(request) {
      asked.push(request)
      const usage = { latencyMs: 1, inputTokens: 1, outputTokens: 1, estimatedCostUsd: 0, rawResponse: '' }
      return { title: answer, category: 'Lyric', provider: 'local', model: 'model', ...usage }
    },
  })
})
afterAll(async () => {
  await unloadLocalTitleModel()
  setLocalTitleBackend(null)
})

const sung: Take = {
  ...recordingOf('memo', { recordedAt: new Date(2026, 4, 1, 12).toISOString() }),
  resolvedBackupPath: '/memo.m4a',
  fullTranscript: true,
  hints: { backgroundVoice: false, contentStyle: 'Sung', heard: 'sung with guitar' },
  edition: 'music',
}
const atWork: Take = { ...sung, edition: 'work' }

const wordsOf = (text: string, speechKind: SpeechKind = 'lyrics') => ({
  text,
  segments: [],
  speechKind,
  sampleStartSeconds: 0,
  sampleSeconds: 30,
  transcribeBackend: 'whisper_cpp',
  transcribeModel: 'tiny',
})

const CHORUS = 'run to the river'
const SONG = [CHORUS, 'the night is long', CHORUS, 'nobody knows', CHORUS].join('\n')

test.each([
  ['a few words are filled up', sung, 'hold on', 'Hold on', 'Hold on (sung with guitar)'],
  ['no title found', sung, 'hold on', 'Untitled sketch', 'Untitled sketch (sung with guitar)'],
  [
    'a title taken for talk',
    sung,
    'Looking at the stars from the porch\nagain',
    'Untitled sketch',
    'Looking at the stars from the porch again',
  ],
  ['a placeholder', sung, 'I left it all on the stairs', 'New Recording', 'I left it all on the stairs'],
  ['a placeholder for one', sung, 'New recording.', 'New Recording', 'Vocal take, words unclear — May 1'],
  ['a few words at work', atWork, 'call Velka', 'Call Velka', 'Call Velka'],
  ['no title found at work', atWork, 'hold on', 'Untitled sketch', 'Untitled memo'],
  ['a placeholder at work', atWork, 'hold on', '“New Recording 3”', 'Untitled memo'],
  ['a refrain at work', atWork, SONG, 'Rivers to run to', 'Rivers to run to'],
])('%s', async (_, take, text, modelAnswer, title) => {
  answer = modelAnswer
  expect(await chooseTitle(take, wordsOf(text), [])).toEqual({
    title,
    category: take.edition === 'work' ? null : 'Lyric',
    provider: 'local',
    model: 'model',
  })
  expect(titleModelUnloadDeadline()).not.toBeNull()
})

test('the model gets the beginning of a long text', async () => {
  answer = 'Down by the river in May'
  await chooseTitle(sung, wordsOf(`  ${'abcdefghi '.repeat(500)}`), [])
  expect(asked.at(-1)?.text).toBe(`${'abcdefghi '.repeat(400)}\n…`)
})

test('without a model only takes that need it have to wait, which is logged once until it was there again', async () => {
  const warn = vi.spyOn(logger, 'warn')
  const choose = (text: string, kind?: SpeechKind) => chooseTitle(sung, wordsOf(text, kind), [])
  rmSync(path)
  expect([await choose('hold on'), await choose('hold on')]).toEqual([null, null])
  expect(warn.mock.calls).toEqual([['title.model_missing']])
  expect(await choose(SONG)).toMatchObject({
    title: 'Run To The River (sung with guitar)',
    provider: 'local-refrain',
    model: 'refrain-v1',
  })
  expect(await choose('la la la', 'hallucinated')).toEqual({
    title: 'Vocal take, words unclear — May 1',
    category: null,
    provider: null,
    model: null,
  })

  writeFileSync(path, 'a model')
  await choose('hold on')
  rmSync(path)
  await choose('hold on')
  expect(warn).toHaveBeenCalledTimes(2)
})
