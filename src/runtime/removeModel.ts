import { rm } from 'node:fs/promises'
import { logger } from '../diagnostics/logger.ts'
import { cancelDownload } from './downloadJobs.ts'
import { LOCAL_TITLE_MODEL_SPEC, modelFilePath } from './models.ts'
import { removePartialDownload } from './partialDownload.ts'

/**
 * Removes a speech model or the title model, also one that's only half here. The title model may be in use, so whoever
 * runs it lets go of it first.
 */
export async function removeModel(modelId: string, unloadTitleModel: () => Promise<void>) {
  const path = modelFilePath(modelId)
  if (path === null) throw new Error(`Unknown model "${modelId}"`)
  await cancelDownload(modelId)
  if (modelId === LOCAL_TITLE_MODEL_SPEC.id) await unloadTitleModel()
  // First, and at once: whoever saw the old download fail may have begun a new one before the large file is gone.
  removePartialDownload(path)
  await rm(path, { force: true })
  logger.info('models.removed', { modelId })
}
