import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { WORKBENCH_MODELS_DIR } from '../filesystem/paths.ts'
import { dedupeDownload, type ProgressListener } from '../runtime/downloadJobs.ts'
import { downloadWithMirrors } from '../runtime/modelDownload.ts'
import type { ModelStatus } from '../runtime/models.ts'
import { MODEL_FILES } from '../shared/buildSettings.ts'
import type { DownloadProgress } from '../shared/models.ts'

/** Where the hub has the model, and where it lies among the models here. */
export const CLAP_MODEL_ID = 'Xenova/clap-htsat-unfused'

/** What is said of a vector that this model made: those of another can't be compared with it. */
export const CLAP_EMBEDDING_MODEL_KEY = 'clap-htsat-unfused-audio'

const GRAPH_FILE = 'onnx/audio_model.onnx'
/** The half of the model that listens. */
const CLAP_AUDIO_FILES = ['config.json', 'preprocessor_config.json', GRAPH_FILE]

const pathOf = (file: string) => join(WORKBENCH_MODELS_DIR, CLAP_MODEL_ID, file)

export const isEmbeddingModelCached = () => CLAP_AUDIO_FILES.every((file) => existsSync(pathOf(file)))

export const embeddingModelStatus = (): ModelStatus => ({
  id: CLAP_EMBEDDING_MODEL_KEY,
  label: 'CLAP audio embeddings (~120 MB, for instrumental grouping)',
  approxBytes: MODEL_FILES.bytes[CLAP_EMBEDDING_MODEL_KEY],
  recommended: false,
  downloaded: isEmbeddingModelCached(),
  path: WORKBENCH_MODELS_DIR,
  fileBytes: null,
})

/** All files as one: what has arrived of those begun so far. */
function addUp(files: Iterable<DownloadProgress>): DownloadProgress {
  let receivedBytes = 0
  let totalBytes = 0
  for (const file of files) {
    receivedBytes += file.receivedBytes
    totalBytes += file.totalBytes ?? 0
  }
  return {
    modelId: CLAP_EMBEDDING_MODEL_KEY,
    receivedBytes,
    totalBytes: totalBytes || null,
    percent: totalBytes ? Math.round((receivedBytes / totalBytes) * 100) : null,
  }
}

/** Resolves at once when the model is there. */
export const downloadEmbeddingModel = (onProgress?: ProgressListener) =>
  dedupeDownload(
    CLAP_EMBEDDING_MODEL_KEY,
    async (report, signal) => {
      const files = new Map<string, DownloadProgress>()
      for (const file of CLAP_AUDIO_FILES) {
        await downloadWithMirrors({
          id: CLAP_EMBEDDING_MODEL_KEY,
          urls: [`${MODEL_FILES.hub}/${CLAP_MODEL_ID}/resolve/main/${file}`],
          destPath: pathOf(file),
          minBytes: file === GRAPH_FILE ? MODEL_FILES.bytes[CLAP_EMBEDDING_MODEL_KEY] / 2 : 1,
          onProgress: (progress) => report(addUp(files.set(file, progress).values())),
          signal,
        })
      }
      return embeddingModelStatus()
    },
    onProgress,
  )
