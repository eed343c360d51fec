/*
 * Joins the statuses from three sources into one list and asks at each call, by model id, whether
 * a download is in progress.
 */
import { embeddingModelStatus } from '../grouping/embeddingModel.ts'
import { isDownloadInProgress } from '../runtime/downloadJobs.ts'
import { listModelStatuses } from '../runtime/models.ts'
import type { ApiModel } from '../shared/models.ts'
import { localTitleModelStatus } from '../title/titleModelFile.ts'

export const listApiModels = (): ApiModel[] =>
  [...listModelStatuses(), embeddingModelStatus(), localTitleModelStatus()].map((model) => ({
    ...model,
    downloading: isDownloadInProgress(model.id),
  }))
