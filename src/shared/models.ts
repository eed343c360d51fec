/** The one that names recordings. */
export const TITLE_MODEL_ID = 'qwen3-4b-q4_k_m'

export interface ModelFileStatus {
  id: string
  label: string
  approxBytes: number
  downloaded: boolean
  path: string
  fileBytes: number | null
}

export interface DownloadProgress {
  modelId: string
  /** Those of earlier attempts included. */
  receivedBytes: number
  totalBytes: number | null
  percent: number | null
}

export interface ApiModel extends ModelFileStatus {
  /** Only of models that there are several of for the same task. */
  recommended?: boolean
  downloading: boolean
}

/** The answer of GET `/api/models`. */
export interface ModelsResponse {
  models: readonly ApiModel[]
  whisperCppBin: string
  whisperCppBinPresent: boolean
}

/** A line of the answer of POST `/api/models/:id/download`. */
export type ModelDownloadEvent =
  | ({ type: 'progress' } & DownloadProgress)
  /** Asked to follow a download, where there is none. */
  | { type: 'idle'; modelId: string }
  | { type: 'done'; model: ModelFileStatus }
  | { type: 'error'; error: string }
