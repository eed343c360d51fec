/*
 * Follows takes from the question whether they need an embedding to the stored vector, with
 * generated tones, a local server as the model hub and a real worker thread. Two tables check the
 * rules alone. The long test then walks one library through a missing model, a shared download and
 * several interrupted backfills; its steps build on the rows and files left by those before, so
 * their order matters. The last test stops the thread while answers are pending.
 */
import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { recordingOf } from '../../test/apiServer.ts'
import { writeEmbeddingModel } from '../../test/models/embeddingModel.ts'
import { storeSungTake } from '../../test/sungTake.ts'
import { takeModelsFrom } from '../../test/takeModelsFrom.ts'
import { runFfmpeg } from '../audio/runFfmpeg.ts'
import { getAudioEmbedding, upsertAudioEmbedding } from '../database/audioEmbeddings.ts'
import { setRecordingState } from '../database/recordingState.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_MODELS_DIR } from '../filesystem/paths.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import type { DownloadProgress } from '../shared/models.ts'
import { backfillAudioEmbeddings } from './backfillEmbeddings.ts'
import { embedWav, loadEmbeddingPipeline } from './embedder.ts'
import {
  CLAP_EMBEDDING_MODEL_KEY,
  CLAP_MODEL_ID,
  downloadEmbeddingModel,
  isEmbeddingModelCached,
} from './embeddingModel.ts'
import { isEmbeddingSettled, MODEL_UNAVAILABLE, needsAudioEmbedding } from './embeddingRules.ts'
import { computeAudioEmbedding, ensureRecordingEmbedding } from './embedRecording.ts'
import { cosineSimilarity } from './vectors.ts'

const folder = makeTempFolder('pellucrane-embeddings-')
/**
 * Download addresses end in `/resolve/main/` and the file's name, so what follows that part is
 * looked up in the `hub` folder.
 */
const hub = createServer((request, response) => {
  const [, file = ''] = request.url?.split('/resolve/main/') ?? []
  response.end(readFileSync(join(folder, 'hub', file)))
})

const tone = (name: string, hertz: number) =>
  runFfmpeg(['-f', 'lavfi', '-i', `sine=f=${hertz}:d=12`, join(folder, `${name}.wav`)])

beforeAll(async () => {
  writeEmbeddingModel(join(folder, 'hub'))
  await Promise.all([tone('low', 220), tone('retake', 225), tone('high', 3000), tone('sung', 440)])
  writeFileSync(join(folder, 'broken.wav'), 'no sound')
})
afterAll(() => {
  hub.close()
  removeFolder(folder)
})

/**
 * The path is filled in whether or not a file lies there. `archived`, `missing` and `silent` get
 * no sound file.
 */
const take = (sourceId: string) =>
  recordingOf(sourceId, { resolvedBackupPath: join(folder, `${sourceId}.wav`), durationSeconds: 12 })
const stored = (sourceId: string) => withIndex((index) => getAudioEmbedding(index, sourceId))

const WORDS = 'I left a lantern on the river'

// Trust comes first: 29 characters of hallucinated words still need a vector, and an empty
// transcript does even for a spoken take. Style decides only where trusted words are too few.
test.each([
  [WORDS, 'lyrics', 'Guitar', false],
  ['la la la', 'lyrics', 'GUITAR', true],
  ['la la la', null, 'Mixed', true],
  ['la la la', 'lyrics', 'Sung', false],
  ['la la la', 'speech', null, false],
  [WORDS, 'hallucinated', 'Sung', true],
  ['', null, 'Spoken', true],
  [null, null, null, true],
] as const)(
  'a take with the words %j (%s) in the style %s needs an embedding: %s',
  (transcript, speechKind, contentStyle, isNeeded) => {
    expect(needsAudioEmbedding({ transcript, speechKind, contentStyle })).toBe(isNeeded)
  },
)

// A ready vector counts under any key unless it's empty. A failure counts only under the current
// key, and not when the model was merely unavailable.
test.each([
  ['ready', 'another', [1], null, true],
  ['ready', CLAP_EMBEDDING_MODEL_KEY, [], null, false],
  ['failed', CLAP_EMBEDDING_MODEL_KEY, [], 'Invalid WAV file', true],
  ['failed', 'another', [], 'Invalid WAV file', false],
  ['failed', CLAP_EMBEDDING_MODEL_KEY, [], MODEL_UNAVAILABLE, false],
] as const)(
  'what %s under the key %s with %j (%s) is settled: %s',
  (status, model, vector, error, isSettled) => {
    expect(isEmbeddingSettled({ status, model, vector: [...vector], error })).toBe(isSettled)
  },
)

test('a take gets its vector once the model can be had, and not before', async () => {
  // Four of these are to be heard: `low`, `retake`, `high` and `broken`. The others have enough
  // words, are trashed, have no file or already hold a vector.
  const library = ['low', 'retake', 'high', 'sung', 'archived', 'broken', 'missing', 'silent'].map(take)
  const [low, , high] = library
  if (!low || !high) throw new Error('There are takes')
  withIndex((index) => {
    storeSungTake(index, 'sung', [WORDS])
    setRecordingState(index, 'archived', 'trashed')
    upsertAudioEmbedding(index, { sourceId: 'silent', model: 'another', vector: [1], status: 'ready' })
  })
  const unheard = { transcript: null, speechKind: null, contentStyle: null }
  expect(await backfillAudioEmbeddings(library)).toBeNull()

  // Nobody listens there.
  takeModelsFrom('http://127.0.0.1:9', 100)
  await ensureRecordingEmbedding(low, unheard)
  // The failure is written down, but this reason doesn't settle it, so the backfill below takes
  // `low` up again.
  expect(stored('low')).toMatchObject({ status: 'failed', error: MODEL_UNAVAILABLE })

  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => hub.listen(0, '127.0.0.1', resolve))
  takeModelsFrom(`http://127.0.0.1:${(hub.address() as AddressInfo).port}`, 100)
  const heard: DownloadProgress[][] = [[], []]
  // Both calls are made before either is awaited, so they share one download and both listeners
  // hear the same progress.
  const downloads = heard.map((list) => downloadEmbeddingModel((progress) => list.push(progress)))
  expect(await Promise.all(downloads)).toMatchObject([{ downloaded: true }, { downloaded: true }])
  expect(heard[0]).toEqual(heard[1])
  expect(heard[0]?.at(-1)).toMatchObject({ modelId: CLAP_EMBEDDING_MODEL_KEY, percent: 100 })
  expect(isEmbeddingModelCached()).toBe(true)

  // The mock counts the current call too: the first sees 1 and goes on, the second sees 2 and
  // stops. One of four takes is done, three are left.
  const shouldStop = vi.fn(() => shouldStop.mock.calls.length > 1)
  expect(await backfillAudioEmbeddings(library, { shouldStop })).toMatchObject({
    embedded: 1,
    failed: 0,
    left: 3,
  })
  const awaited = { shouldStop: () => false, isAwaited: () => true }
  expect(await backfillAudioEmbeddings(library, awaited)).toMatchObject({ embedded: 0, left: 3 })
  const [there, away] = ['retake.wav', 'away.wav'].map((name) => join(folder, name)) as [string, string]
  // Moves the file on the first call, after the pass has begun, and returns undefined, which
  // doesn't stop it. `high` is embedded, `broken` fails, and `retake` is left rather than failed.
  const moveOnce = vi.fn().mockImplementationOnce(() => renameSync(there, away))
  expect(await backfillAudioEmbeddings(library, { shouldStop: moveOnce })).toMatchObject({
    embedded: 1,
    failed: 1,
    left: 1,
  })
  renameSync(away, there)
  // Only `retake` remains: the failure of `broken` is settled, since the same model would fail on
  // it again.
  expect(await backfillAudioEmbeddings(library)).toMatchObject({ embedded: 1, failed: 0, left: 0 })
  expect(await backfillAudioEmbeddings(library)).toEqual({ embedded: 0, failed: 0, left: 0, seconds: 0 })
  // Takes that were passed over get no row at all, not even a failed one.
  expect(['sung', 'archived', 'missing'].map(stored)).toEqual([null, null, null])
  expect(stored('broken')?.error).toContain('ffmpeg failed')

  const [a, b, c] = ['low', 'retake', 'high'].map((id) => stored(id)?.vector ?? [])
  // Tones of 220 and 225 Hz must lie close together, 220 and 3000 Hz far apart, so the vectors
  // carry something of the sound.
  expect(cosineSimilarity(a ?? [], b ?? [])).toBeGreaterThan(0.9)
  expect(cosineSimilarity(a ?? [], c ?? [])).toBeLessThan(0.5)
})

test('when the thread with the model stops, nobody waits for it forever, and the next take gets another', async () => {
  // With the files already in place, loading needs no download, and this test doesn't depend on
  // the hub.
  writeEmbeddingModel(join(WORKBENCH_MODELS_DIR, CLAP_MODEL_ID))
  const listen = () => computeAudioEmbedding(join(folder, 'low.wav'), 12)
  const thread = await loadEmbeddingPipeline()
  // It mostly stops while the sound is still being cut out.
  const answers = Promise.allSettled([listen(), embedWav(join(folder, 'low.wav'))])
  await thread.terminate()
  // Whether the two succeed or fail is left open, as it depends on timing. What counts is that
  // both settle: a question whose port never closed would hang here.
  await answers
  // The thread's exit cleared the shared promise, so this call starts a new one.
  expect(await listen()).not.toHaveLength(0)
})
