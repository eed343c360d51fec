import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { writeTitleModel } from '../../test/models/titleModel.ts'
import {
  askLocalJson,
  inferLyricTitleLocally,
  inferTitleFromTranscript,
  noteTitleModelActivity,
  setLocalTitleBackend,
  titleModelUnloadDeadline,
  unloadLocalTitleModel,
  unloadLocalTitleModelIfIdle,
} from './askTitleModel.ts'
import { inProcessTitleBackend } from './inProcessTitleBackend.ts'
import type { LocalJsonReply, TitleModelRequest } from './titleBackend.ts'
import { localTitleModelStatus } from './titleModelFile.ts'
import { buildLocalTitleRequest } from './titleRequests.ts'

const { path } = localTitleModelStatus()
const TITLE = 'The "river" in May'

beforeAll(() => {
  mkdirSync(dirname(path), { recursive: true })
  writeTitleModel(path, [TITLE, 'Song Sketch'])
})
afterAll(unloadLocalTitleModel)

const judge: TitleModelRequest = {
  systemPrompt: 'You classify a text.',
  userPrompt: 'Text:\nmilk, eggs\nWhat is it?',
  text: 'milk, eggs',
  jsonSchema: {
    type: 'object',
    properties: { kind: { enum: ['Song Sketch', 'list'] } },
    required: ['kind'],
    additionalProperties: false,
  },
  maxTokens: 40,
}

test('a take, a lyric and a judgement get their answers, whatever was asked before', async () => {
  const take = { transcript: 'down by the river' }
  const [first, kind, lyric, again] = await Promise.all([
    inferTitleFromTranscript(take),
    askLocalJson(judge),
    inferLyricTitleLocally('milk and honey'),
    inferTitleFromTranscript(take),
  ])
  expect(first).toMatchObject({
    title: TITLE,
    category: 'Song Sketch',
    provider: 'local',
    model: 'qwen3-4b-q4_k_m',
  })
  expect(JSON.parse(kind.raw)).toEqual({ kind: 'Song Sketch' })
  expect(lyric.title).toBe(TITLE)
  expect(again).toEqual({ ...first, latencyMs: again.latencyMs })
})

test('a text that is too long for the model loses its end, not the question', async () => {
  const request = buildLocalTitleRequest({ transcript: 'Song Sketch, '.repeat(3000) })
  const { title, inputTokens } = await inProcessTitleBackend.title(request)
  expect(title).toBe(TITLE)
  // Had the library made room, it would have made more.
  expect(inputTokens).toBeGreaterThan(2048 - 64 - 10)
})

test('a title that was cut off stands as far as it came', async () => {
  const request = { ...buildLocalTitleRequest({ transcript: 'down by the river' }), maxTokens: 11 }
  const reply = await inProcessTitleBackend.title(request)
  expect(reply.rawResponse).toBe('{"title":"The \\"river\\" in May')
  expect(reply).toMatchObject({ title: TITLE, category: null })
})

test('without a model nobody answers; once there is a sound one, the next question loads it', async () => {
  await unloadLocalTitleModel()
  rmSync(path)
  await expect(inferTitleFromTranscript({ transcript: 'la' })).rejects.toMatchObject({
    name: 'TitleModelMissingError',
    message: 'The title model is not downloaded. Download it in Settings › General.',
  })
  await expect(inferLyricTitleLocally('la')).rejects.toMatchObject({
    reason: 'model-missing',
    message: "The title model isn't downloaded (Qwen3-4B-Q4_K_M.gguf).",
  })
  writeFileSync(path, 'no model')
  await expect(askLocalJson(judge)).rejects.toMatchObject({
    reason: 'load-failed',
    message: expect.stringMatching(/^The title model couldn't be loaded: ./),
  })
  writeTitleModel(path, ['River', 'Lyric'])
  expect(await inferLyricTitleLocally('la')).toMatchObject({ title: 'River' })
})

test('an aborted question fails alone, and the model goes once the others are answered', async () => {
  const asked = inferLyricTitleLocally('la')
  const aborted = askLocalJson(judge, { signal: AbortSignal.abort() })
  const order: string[] = []
  const answered = asked.then(() => order.push('answered'))
  const gone = unloadLocalTitleModel().then(() => order.push('gone'))
  const next = inferLyricTitleLocally('la').then(() => order.push('loaded again'))
  await expect(aborted).rejects.toThrow('aborted')
  await Promise.all([answered, gone, next])
  expect(order).toEqual(['answered', 'gone', 'loaded again'])
})

test('the model is released a minute after the last title, never under a question', async () => {
  vi.useFakeTimers()
  onTestFinished(() => {
    vi.useRealTimers()
    setLocalTitleBackend(null)
  })
  const unload = vi.fn(async () => {})
  let answer = (_: LocalJsonReply) => {}
  const ask = () =>
    new Promise<LocalJsonReply>((resolve) => {
      answer = resolve
    })
  setLocalTitleBackend({ ...inProcessTitleBackend, ask, unload })

  const asked = askLocalJson(judge)
  await unloadLocalTitleModelIfIdle()
  noteTitleModelActivity()
  vi.advanceTimersByTime(60_000)
  expect(unload).not.toHaveBeenCalled()
  answer({ raw: '{}', latencyMs: 1 })
  await asked
  vi.advanceTimersByTime(60_000)
  expect(unload).toHaveBeenCalledTimes(1)

  noteTitleModelActivity()
  await unloadLocalTitleModelIfIdle()
  expect(unload).toHaveBeenCalledTimes(1)
  await unloadLocalTitleModel()
  expect(titleModelUnloadDeadline()).toBeNull()
})
