import { logger } from '../diagnostics/logger.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { isDownloadInProgress } from './downloadJobs.ts'
import { downloadModel } from './modelDownload.ts'
import { LOCAL_TITLE_MODEL_SPEC, modelFileStatus, WHISPER_MODEL_SPECS } from './models.ts'
import { partialDownloadBytes } from './partialDownload.ts'
import { repeat } from './repeat.ts'

const TRY_AGAIN_MS = 5 * 60_000

export interface InterruptedDownload {
  modelId: string
  partialBytes: number
  resume: () => Promise<unknown>
}

/** What a quit, a crash or the connection cut off. Models that nobody has begun to download aren't among them. */
export function interruptedModelDownloads(downloadTitleModel: () => Promise<unknown>) {
  const interrupted: InterruptedDownload[] = []
  for (const spec of [...WHISPER_MODEL_SPECS, LOCAL_TITLE_MODEL_SPEC]) {
    const { id, downloaded, path } = modelFileStatus(spec)
    const partialBytes = partialDownloadBytes(path)
    if (downloaded || partialBytes === null || isDownloadInProgress(id)) continue
    const resume = spec === LOCAL_TITLE_MODEL_SPEC ? downloadTitleModel : () => downloadModel(id)
    interrupted.push({ modelId: id, partialBytes, resume })
  }
  return interrupted
}

/** Carries the downloads on in the background. One that fails stays as it is, for the next try or the user. */
export function resumeInterruptedModelDownloads(downloads: readonly InterruptedDownload[]) {
  for (const { modelId, partialBytes, resume } of downloads) {
    logger.info('models.download_resumed', { modelId, fromBytes: partialBytes })
    resume().catch((error) =>
      logger.warn('models.download_resume_failed', { modelId, error: errorMessage(error) }),
    )
  }
  return downloads.map(({ modelId }) => modelId)
}

/**
 * Nobody has to be there, or to start the app anew, for a download to go on once the connection is back. A models folder that can't
 * be read ends neither the start nor the app.
 */
export const keepResumingModelDownloads = (downloadTitleModel: () => Promise<unknown>) =>
  repeat(() => {
    try {
      resumeInterruptedModelDownloads(interruptedModelDownloads(downloadTitleModel))
    } catch (error) {
      logger.warn('models.download_resume_failed', { error: errorMessage(error) })
    }
  }, TRY_AGAIN_MS)
