import { logger } from '../diagnostics/logger.ts'
import { localTitleModelStatus } from './titleModelFile.ts'

let isMissNoted = false

/** Whether the title model is there. That it's missing is logged once until it has been seen again. */
export function titleModelReady() {
  const { downloaded } = localTitleModelStatus()
  if (!downloaded && !isMissNoted) logger.warn('title.model_missing')
  isMissNoted = !downloaded
  return downloaded
}
