/*
 * Tells whether the title model's file is there or on its way, and downloads it. Both go through
 * the shared model code with one spec, whose id also finds the running download.
 */
import { isDownloadInProgress } from '../runtime/downloadJobs.ts'
import { downloadModelFile } from '../runtime/modelDownload.ts'
import { LOCAL_TITLE_MODEL_SPEC, modelFileStatus } from '../runtime/models.ts'
import type { ModelFileStatus } from '../shared/models.ts'

export const LOCAL_TITLE_MODEL_ID = LOCAL_TITLE_MODEL_SPEC.id

export interface TitleModelStatus extends ModelFileStatus {
  downloading: boolean
}

export interface TitleModelProgress {
  downloadedBytes: number
  /**
   * Null while the size isn't known; `percent` can be null as well.
   */
  totalBytes: number | null
  percent: number | null
}

export const localTitleModelStatus = (): TitleModelStatus => ({
  ...modelFileStatus(LOCAL_TITLE_MODEL_SPEC),
  downloading: isDownloadInProgress(LOCAL_TITLE_MODEL_ID),
})

/** Resolves once the file is there and is the published one. */
export async function downloadLocalTitleModel(
  onProgress?: (progress: TitleModelProgress) => void,
): Promise<TitleModelStatus> {
  const status = await downloadModelFile(
    LOCAL_TITLE_MODEL_SPEC,
    0.9,
    ({ receivedBytes, totalBytes, percent }) =>
      onProgress?.({ downloadedBytes: receivedBytes, totalBytes, percent }),
  )
  // The job is over by now, so this is set outright instead of being looked up.
  return { ...status, downloading: false }
}
