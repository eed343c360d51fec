import { parentPort, workerData } from 'node:worker_threads'
import { AutoProcessor, ClapAudioModelWithProjection, env, random } from '@huggingface/transformers'
import { wavToFloat32Mono } from '../audio/pcmWav.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { EmbedderSettings, EmbeddingAnswer, EmbeddingQuestion } from './embedder.ts'

// The thread that holds the model: listening to a take would keep the app from everything else for a good part of a second.

const { modelsFolder, modelId }: EmbedderSettings = workerData
env.allowRemoteModels = false
env.localModelPath = modelsFolder
const processor = await AutoProcessor.from_pretrained(modelId)
const model = await ClapAudioModelWithProjection.from_pretrained(modelId, { dtype: 'fp32' })

async function embed(wavPath: string) {
  // The processor takes ten seconds at random out of a longer sound. The same sound is to have the same vector each time.
  random.seed(0)
  const { audio_embeds: vector } = await model(await processor(wavToFloat32Mono(wavPath)))
  if (!vector) throw new Error('CLAP model returned no audio embeddings')
  return Array.from<number>(vector.data)
}

parentPort?.on('message', async ({ wavPath, port }: EmbeddingQuestion) => {
  let answer: EmbeddingAnswer
  try {
    answer = { vector: await embed(wavPath) }
  } catch (error) {
    answer = { error: errorMessage(error) }
  }
  port.postMessage(answer)
})
parentPort?.postMessage('ready')
