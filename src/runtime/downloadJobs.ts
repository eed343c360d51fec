import { logger } from '../diagnostics/logger.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { DownloadProgress } from '../shared/models.ts'
import { modelErrorCode } from './modelErrorCode.ts'

export type ProgressListener = (progress: DownloadProgress) => void

type Work = (report: ProgressListener, signal: AbortSignal) => Promise<unknown>

interface Job {
  result: Promise<unknown>
  control: AbortController
  listeners: Set<ProgressListener>
  last: DownloadProgress | null
}

const jobs = new Map<string, Job>()

/** A Mac that wakes up has lost its connections, and needs a moment for new ones. */
const SECOND_TRY_MS = 60_000
const secondTries = new Map<string, NodeJS.Timeout>()

function dropSecondTry(id: string) {
  clearTimeout(secondTries.get(id))
  secondTries.delete(id)
}

/** Nobody waits for it: whoever asked for the model was told how the first one ended. */
function trySoonAgain(id: string, work: Work) {
  const tryAgain = () =>
    startJob(id, work).result.catch((error) =>
      logger.warn('models.second_try_failed', { modelId: id, error: errorMessage(error) }),
    )
  secondTries.set(id, setTimeout(tryAgain, SECOND_TRY_MS).unref())
}

function startJob(id: string, work: Work) {
  dropSecondTry(id)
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

/** Whether the line broke off over which the model came. Neither a full disk nor a server that refuses gets any better. */
const hasLostLine = ({ last, control }: Job, error: unknown) =>
  last !== null && !control.signal.aborted && modelErrorCode(error) === 'network'

function startFirstTry(id: string, work: Work) {
  const job = startJob(id, work)
  job.result.catch((error) => {
    if (hasLostLine(job, error)) trySoonAgain(id, work)
  })
  return job
}

/**
 * Starts the download of a model, or joins the one under way: everyone who asks for a model hears the same progress and
 * gets the same result. The work must end when its signal says so. Where the line breaks off, it's begun once more a minute
 * later.
 */
export function dedupeDownload<Result>(
  id: string,
  work: (report: ProgressListener, signal: AbortSignal) => Promise<Result>,
  onProgress?: ProgressListener,
) {
  const job = jobs.get(id) ?? startFirstTry(id, work)
  if (onProgress) {
    job.listeners.add(onProgress)
    if (job.last) onProgress(job.last)
  }
  return job.result as Promise<Result>
}

export const isDownloadInProgress = (id: string) => jobs.has(id)

/** Waits until the download has let go of its files. What has arrived stays. */
export async function cancelDownload(id: string) {
  dropSecondTry(id)
  const job = jobs.get(id)
  job?.control.abort()
  await job?.result.catch(() => {})
}
