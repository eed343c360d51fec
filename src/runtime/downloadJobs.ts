import { logger } from '../diagnostics/logger.ts'
import type { DownloadProgress } from '../shared/models.ts'

export type ProgressListener = (progress: DownloadProgress) => void

interface Job {
  result: Promise<unknown>
  control: AbortController
  listeners: Set<ProgressListener>
  last: DownloadProgress | null
}

const jobs = new Map<string, Job>()

function startJob(id: string, work: (report: ProgressListener, signal: AbortSignal) => Promise<unknown>) {
  logger.info('models.download_started', { modelId: id })
  const control = new AbortController()
  const listeners: Job['listeners'] = new Set()
  const report = (progress: DownloadProgress) => {
    job.last = progress
    for (const listener of listeners) listener(progress)
  }
  const result = Promise.resolve()
    .then(() => work(report, control.signal))
    .finally(() => {
      jobs.delete(id)
      listeners.clear()
    })
  const job: Job = { result, control, listeners, last: null }
  jobs.set(id, job)
  return job
}

/**
 * Starts the download of a model, or joins the one under way: everyone who asks for a model hears the same progress and
 * gets the same result. The work must end when its signal says so.
 */
export function dedupeDownload<Result>(
  id: string,
  work: (report: ProgressListener, signal: AbortSignal) => Promise<Result>,
  onProgress?: ProgressListener,
) {
  const job = jobs.get(id) ?? startJob(id, work)
  if (onProgress) {
    job.listeners.add(onProgress)
    if (job.last) onProgress(job.last)
  }
  return job.result as Promise<Result>
}

export const isDownloadInProgress = (id: string) => jobs.has(id)

/** Waits until the download has let go of its files. What has arrived stays. */
export async function cancelDownload(id: string) {
  const job = jobs.get(id)
  job?.control.abort()
  await job?.result.catch(() => {})
}
