import { setTimeout as wait } from 'node:timers/promises'
import { logger } from '../../diagnostics/logger.ts'
import {
  isPhoneTitleSyncBatchEnabled,
  isSyncTitlesToPhoneEnabled,
  markPhoneTitleSyncVerified,
} from '../../settings/switches.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import { SYNCED_STORE_DEVICE_ID } from '../../shared/sourceIds.ts'
import { orderFindTitleCandidates } from '../memoNames.ts'
import { readSyncedStoreFindCandidates, titlePersistedInSyncedStore } from './readStoreTitles.ts'
import { isMacSessionLocked } from './screenLock.ts'
import type { TitlePushOutcome, TitlePushRequest } from './titleSync.ts'
import { renameMemoViaUi, UiRenameError } from './uiRename.ts'
import { prepareVoiceMemosForQueue, releaseVoiceMemosFromQueue } from './windowControl.ts'

const RECHECK_MS = 5000
const UNLOCK_POLL_MS = 3000
const SYNCED_TTL_MS = 20_000
const FAILED_TTL_MS = 90_000

interface Titles {
  /** What Voice Memos may list the recording as, to be tried in this order. */
  findCandidates: readonly string[]
  newTitle: string
  previousTitle: string | null
}

interface TitleSyncJob extends Titles {
  sourceId: string
  /** `deferred` while the screen is locked, `applied_pending` until Voice Memos has written the name down. */
  state: 'queued' | 'deferred' | 'syncing' | 'applied_pending' | 'synced' | 'failed'
  updatedAt: string
  error?: string | undefined
  /** What was asked for while the job ran: it comes next. */
  superseded?: Titles | undefined
}

export type TitleSyncJobStatus = Pick<
  TitleSyncJob,
  'sourceId' | 'newTitle' | 'previousTitle' | 'state' | 'updatedAt' | 'error'
>

const jobs = new Map<string, TitleSyncJob>()
/** The ids of the jobs that wait for the worker, the next one first. */
let pendingOrder: string[] = []
let workerRunning = false
let recheckTimer: NodeJS.Timeout | undefined

const jobsIn = (state: TitleSyncJob['state']) => [...jobs.values()].filter((job) => job.state === state)

const change = (job: TitleSyncJob, news: Partial<TitleSyncJob>) =>
  Object.assign(job, news, { updatedAt: new Date().toISOString() })

function enqueueInternal(sourceId: string, titles: Titles) {
  const job = jobs.get(sourceId)
  if (job?.state === 'syncing') {
    change(job, { superseded: titles })
    return
  }
  jobs.set(sourceId, { sourceId, ...titles, state: 'queued', updatedAt: new Date().toISOString() })
  pendingOrder = [...pendingOrder.filter((id) => id !== sourceId), sourceId]
}

/** What Voice Memos will list the recording as before its store says so. */
function nameOnItsWay(sourceId: string) {
  const job = jobs.get(sourceId)
  return job?.state === 'syncing' || job?.state === 'applied_pending' ? job.newTitle : null
}

/** Queues a name for Voice Memos, which gets it later. */
export function enqueueTitleSync(request: TitlePushRequest): TitlePushOutcome {
  const { deviceId, sourceId, currentAppleTitle, additionalFindTitles = [], previousTitle } = request
  const newTitle = request.newTitle.trim()
  if (!isSyncTitlesToPhoneEnabled()) return { result: 'skipped_disabled' }
  if (deviceId !== SYNCED_STORE_DEVICE_ID) return { result: 'skipped_not_synced_store' }
  if (!newTitle) return { result: 'skipped_same_title' }
  if (request.fromBatch && !request.force && !isPhoneTitleSyncBatchEnabled()) {
    return { result: 'skipped_batch_unverified' }
  }
  let stored: string[]
  try {
    stored = readSyncedStoreFindCandidates(sourceId)
  } catch (error) {
    // Nobody could tell afterwards whether the right recording has the name.
    return { result: 'skipped_no_find_title', error: errorMessage(error) }
  }
  const known = orderFindTitleCandidates([
    ...stored,
    nameOnItsWay(sourceId),
    currentAppleTitle,
    ...additionalFindTitles,
  ])
  const findCandidates = known.filter((title) => title !== newTitle)
  if (findCandidates.length === 0) {
    return { result: known.length > 0 ? 'skipped_same_title' : 'skipped_no_find_title' }
  }
  enqueueInternal(sourceId, { findCandidates, newTitle, previousTitle: previousTitle?.trim() ?? null })
  kickWorker()
  return { result: 'queued' }
}

/** One push that was seen to arrive lets machine titles follow. */
function arrived(job: TitleSyncJob) {
  change(job, { state: 'synced', error: undefined })
  try {
    markPhoneTitleSyncVerified()
  } catch (error) {
    logger.warn('voice_memos.sync_title_mark_failed', { error: errorMessage(error) })
  }
}

function recheckAppliedPending() {
  for (const job of jobsIn('applied_pending')) {
    const { sourceId, newTitle } = job
    try {
      if (!titlePersistedInSyncedStore(sourceId, newTitle)) continue
    } catch {
      // The store can't be read just now. The next check asks again.
      continue
    }
    arrived(job)
    logger.info('voice_memos.sync_title_applied_pending_resolved', { sourceId, newTitle })
  }
  if (jobsIn('applied_pending').length > 0) return
  clearInterval(recheckTimer)
  recheckTimer = undefined
}

function startRecheckTimer() {
  recheckTimer ??= setInterval(() => {
    recheckAppliedPending()
    if (pendingOrder.length > 0) kickWorker()
  }, RECHECK_MS).unref()
}

/** Tries the job's names one after the other, and leaves it `syncing` when Voice Memos lists none of them. */
async function tryFindTitles(job: TitleSyncJob) {
  const { sourceId, newTitle, findCandidates } = job
  let lastError = ''
  for (const findTitle of findCandidates) {
    const facts = { sourceId, findTitle, newTitle }
    try {
      const { appliedPending } = await renameMemoViaUi({ sourceId, findTitle, newTitle, queueManaged: true })
      if (appliedPending) {
        change(job, { state: 'applied_pending' })
        startRecheckTimer()
        logger.info('voice_memos.sync_title_applied_pending', facts)
      } else {
        arrived(job)
        logger.info('voice_memos.sync_title_to_phone', { ...facts, result: 'synced' })
      }
      return
    } catch (error) {
      const isKnown = error instanceof UiRenameError
      lastError = isKnown ? `${error.code}: ${error.message}` : errorMessage(error)
      if (isKnown && error.code !== 'not_found') {
        // Neither a missing permission nor two recordings of one name get better with another name.
        change(job, { state: 'failed', error: lastError })
        logger.warn('voice_memos.sync_title_to_phone_failed', { ...facts, error: lastError })
        return
      }
      logger.info('voice_memos.sync_title_to_phone_try_next', { ...facts, error: lastError })
    }
  }
  change(job, { state: 'failed', error: lastError })
  logger.warn('voice_memos.sync_title_to_phone_failed', { sourceId, newTitle, error: lastError })
}

async function runOneJob(job: TitleSyncJob) {
  const { sourceId, newTitle, findCandidates } = job
  change(job, { state: 'syncing', error: undefined })
  const candidates = findCandidates.length
  logger.info('voice_memos.sync_title_job_start', { sourceId, newTitle, candidates })
  try {
    await prepareVoiceMemosForQueue()
  } catch (error) {
    // Its window may be in the user's way then. What keeps a name out, the rename itself will tell.
    logger.warn('voice_memos.sync_title_prepare_failed', { error: errorMessage(error) })
  }
  await tryFindTitles(job)
  const { superseded: next, state } = job
  if (!next) return
  job.superseded = undefined
  // Asked for once more while it was on its way, it's there now, and the old name isn't.
  if (next.newTitle === newTitle && state !== 'failed') return
  change(job, { ...next, state: 'queued', error: undefined })
  pendingOrder.unshift(sourceId)
}

/** Each round takes a job out of the queue or waits, so none repeats itself without getting on. */
async function work() {
  while (pendingOrder.length > 0 || jobsIn('applied_pending').length > 0) {
    if (await isMacSessionLocked()) {
      for (const job of jobsIn('queued')) change(job, { state: 'deferred' })
      await wait(UNLOCK_POLL_MS)
      continue
    }
    for (const job of jobsIn('deferred')) change(job, { state: 'queued' })
    recheckAppliedPending()
    const job = jobs.get(pendingOrder.shift() ?? '')
    if (!job) return
    await runOneJob(job)
  }
}

async function runWorker() {
  await work()
  try {
    await releaseVoiceMemosFromQueue()
  } catch (error) {
    logger.warn('voice_memos.sync_title_release_failed', { error: errorMessage(error) })
  }
  workerRunning = false
  if (pendingOrder.length > 0) kickWorker()
}

function kickWorker() {
  if (workerRunning) return
  workerRunning = true
  void runWorker()
}

export const hasPendingTitleSyncJobs = () =>
  workerRunning ||
  pendingOrder.length > 0 ||
  [...jobs.values()].some(({ state }) => state !== 'synced' && state !== 'failed')

function pruneTerminalJobs() {
  for (const { sourceId, state, updatedAt } of jobs.values()) {
    const age = Date.now() - Date.parse(updatedAt)
    const isOver = (state === 'synced' && age > SYNCED_TTL_MS) || (state === 'failed' && age > FAILED_TTL_MS)
    if (isOver) jobs.delete(sourceId)
  }
}

/** Every job by its recording, in the order in which they came. Finished ones stay long enough to be seen. */
export function getTitleSyncStatusMap(): Record<string, TitleSyncJobStatus> {
  pruneTerminalJobs()
  return Object.fromEntries(
    Array.from(jobs.values(), ({ sourceId, newTitle, previousTitle, state, updatedAt, error }) => [
      sourceId,
      { sourceId, newTitle, previousTitle, state, updatedAt, ...(error !== undefined && { error }) },
    ]),
  )
}
