import { setTimeout } from 'node:timers/promises'
import { isDownloadInProgress } from '../src/runtime/downloadJobs.ts'
import { downloadModel } from '../src/runtime/modelDownload.ts'
import { getModelStatus } from '../src/runtime/models.ts'
import {
  interruptedModelDownloads,
  resumeInterruptedModelDownloads,
} from '../src/runtime/resumeModelDownloads.ts'
import { takeModelsFrom } from './takeModelsFrom.ts'

/** Kills this process while it downloads a model. */
export async function dieDownloading(modelId: string, origin: string, bytes: number) {
  takeModelsFrom(origin, bytes)
  await downloadModel(modelId, ({ receivedBytes }) => {
    if (receivedBytes > 0) process.kill(process.pid, 'SIGKILL')
  })
}

/** Carries on what earlier processes left, as the app does at its launch. Answers how much of the model is there then. */
export async function launch(modelId: string, origin: string, bytes: number) {
  takeModelsFrom(origin, bytes)
  resumeInterruptedModelDownloads(interruptedModelDownloads(async () => {}))
  while (isDownloadInProgress(modelId)) await setTimeout(10)
  return getModelStatus(modelId)?.fileBytes
}
