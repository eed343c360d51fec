import { once } from 'node:events'
import { MessageChannel, type MessagePort, Worker } from 'node:worker_threads'
import { logger } from '../diagnostics/logger.ts'
import { WORKBENCH_MODELS_DIR } from '../filesystem/paths.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { CLAP_MODEL_ID, downloadEmbeddingModel, isEmbeddingModelCached } from './embeddingModel.ts'
import { MODEL_UNAVAILABLE } from './embeddingRules.ts'

export interface EmbedderSettings {
  modelsFolder: string
  modelId: string
}

export interface EmbeddingQuestion {
  wavPath: string
  /** Where the answer goes. */
  port: MessagePort
}

export type EmbeddingAnswer = { vector: number[] } | { error: string }

const THREAD = new URL('./embeddingThread.js', import.meta.url)

async function load() {
  if (!isEmbeddingModelCached()) await downloadEmbeddingModel()
  const settings: EmbedderSettings = { modelsFolder: WORKBENCH_MODELS_DIR, modelId: CLAP_MODEL_ID }
  const thread = new Worker(THREAD, { workerData: settings })
  // Unheard, an error would end the app. Whoever waits for an answer learns of it from the closed port.
  thread.on('error', () => {})
  await once(thread, 'message')
  thread.once('exit', () => {
    loading = null
  })
  // From here on it keeps the process alive only while someone waits for an answer.
  thread.unref()
  return thread
}

let loading: Promise<Worker> | null = null

/**
 * The thread with the model, which is fetched first where it's missing. All share one, and it stays until the process ends.
 * Rejects when it can't be had; the next call tries again.
 */
export async function loadEmbeddingPipeline() {
  const isFirst = loading === null
  loading ??= load()
  try {
    return await loading
  } catch (error) {
    if (isFirst) {
      loading = null
      logger.warn('grouping.embed.load_failed', { message: errorMessage(error) })
    }
    throw new Error(MODEL_UNAVAILABLE)
  }
}

/** How a sound is heard by the model. One that loaded it earlier asks again here: a thread that has stopped never answers. */
export async function embedWav(wavPath: string) {
  const thread = await loadEmbeddingPipeline()
  return new Promise<number[]>((resolve, reject) => {
    const { port1, port2 } = new MessageChannel()
    port1.once('message', (answer: EmbeddingAnswer) => {
      port1.close()
      if ('vector' in answer) resolve(answer.vector)
      else reject(new Error(answer.error))
    })
    port1.once('close', () => reject(new Error('The thread with the CLAP model stopped')))
    const question: EmbeddingQuestion = { wavPath, port: port2 }
    thread.postMessage(question, [port2])
  })
}
