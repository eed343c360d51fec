import { join } from 'node:path'
import { markProcessingRequestHonoured, openProcessingRequestIds } from '../database/processingRequests.ts'
import { isProcessed } from '../database/progress.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { newsFilter } from '../diagnostics/newsFilter.ts'
import { WORKBENCH_HOME, WORKBENCH_TAKES_DIR } from '../filesystem/paths.ts'
import { withLock } from '../filesystem/withLock.ts'
import { backfillAudioEmbeddings } from '../grouping/backfillEmbeddings.ts'
import { runRefreshSuggestedGroupsForLibrary } from '../grouping/refreshLibrary.ts'
import { buildCompositeSource } from '../library/buildSource.ts'
import { followFamilyTitlesIn } from '../library/followTitles.ts'
import { listEverything, withoutOldest } from '../library/library.ts'
import type { PassControl } from '../runtime/passControl.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { whisperPresent } from '../transcription/whisperPresent.ts'
import type { VoiceMemoRecord, VoiceMemoSource } from '../voice-memos/types.ts'
import { correctLibraryHorizon, readLibraryHorizon } from './libraryHorizon.ts'
import { readLibraryProgress } from './libraryProgress.ts'
import { nameMisjudged } from './nameMisjudged.ts'
import { pastLibraryHorizon, selectPendingRecordings } from './pendingRecordings.ts'
import { type PhonePassResult, transcribePhoneTakes } from './phoneTakes.ts'
import { setProcessingNow } from './processingNow.ts'
import { processRecordingRecord } from './processRecording.ts'
import { findUnfinishedTake, giveUpDeadlyTake, noteWhileInHand } from './takeInHand.ts'

export interface PassResult {
  /** Recordings whose work ended without an error, whether or not they got a title. */
  processed: number
  failed: number
  /** Both, in the order they were worked on. */
  ids: string[]
  /** How many were waiting when the pass began. */
  pendingCount: number
  /** What became of the phone's recordings, when their turn came. */
  phone?: PhonePassResult
}

interface Listing {
  source: VoiceMemoSource
  library: readonly VoiceMemoRecord[]
}

/**
 * The app and a watcher of its own may run side by side. Both would work on the same recordings, and each would take what
 * the other is at for what it crashed at.
 */
const PASS_LOCK_PATH = join(WORKBENCH_HOME, 'pass.lock')

/** What the last grouping found, as far as it has yet to be named. There may be hundreds, and new recordings come first. */
let misjudged: ReadonlySet<string> = new Set()

const isNewBacklog = newsFilter()
const isNewPhonePass = newsFilter()

const logged = ({ sourceId }: VoiceMemoRecord) => ({ sourceId: sourceId.slice(0, 16) })

/** Closes the request for a recording that is done. Any other stays open, for the next pass. */
function honourRequest(take: VoiceMemoRecord, withIndex: WithIndex) {
  const { sourceId } = take
  try {
    withIndex((index) => {
      if (!openProcessingRequestIds(index).includes(sourceId) || !isProcessed(index, sourceId)) return
      markProcessingRequestHonoured(index, sourceId)
      logger.info('watch.request.honoured', logged(take))
    })
  } catch {
    // The request stays open.
  }
}

/** `moved` is no failure: the recording's file was put somewhere else meanwhile, and is worked on there. */
async function processTake(take: VoiceMemoRecord, source: VoiceMemoSource, withIndex: WithIndex) {
  logger.info('watch.process.start', logged(take))
  setProcessingNow(take.sourceId)
  try {
    await noteWhileInHand(take.sourceId, () => processRecordingRecord(take, {}, withIndex))
    logger.info('watch.process.ok', logged(take))
    return 'processed'
  } catch (error) {
    const pathNow = await source.resolveAudio(take)
    if (pathNow !== null && pathNow !== take.resolvedBackupPath) {
      logger.info('watch.process.moved', logged(take))
      return 'moved'
    }
    logger.error('watch.process.failed', { ...logged(take), message: errorMessage(error) })
    return 'failed'
  } finally {
    setProcessingNow(null)
  }
}

/** What somebody asked for is worked on however old it is. */
async function listLibrary(source: VoiceMemoSource, withIndex: WithIndex) {
  const all = await listEverything(source)
  return withIndex((index) => withoutOldest(index, all, new Set(openProcessingRequestIds(index))))
}

/** Somebody who has just sung something asks for it, and the library may have been listed hours ago. */
async function listNewcomers(
  { source, library }: Listing,
  requested: readonly string[],
  withIndex: WithIndex,
) {
  const known = new Set(library.map(({ sourceId }) => sourceId))
  if (requested.every((id) => known.has(id))) return []
  const listed = await listLibrary(source, withIndex)
  return listed.filter(({ sourceId }) => !known.has(sourceId))
}

/** After all of this Mac's own. What goes wrong here is no reason to call the pass a failure. */
async function workThroughPhone(listing: Listing, control: PassControl | undefined, withIndex: WithIndex) {
  try {
    const phone = await transcribePhoneTakes(listing, control, withIndex)
    if (isNewPhonePass(phone)) logger.info('watch.phone_transcribe.pass', { ...phone })
    return phone
  } catch (error) {
    logger.error('watch.phone_transcribe.pass_failed', { message: errorMessage(error) })
    return null
  }
}

/**
 * Works on what waits for it, one recording at a time. That may take hours, so what comes next, and whether it still waits,
 * is read anew each time.
 */
async function workThrough(listing: Listing, control: PassControl | undefined, withIndex: WithIndex) {
  const { source } = listing
  let { library } = listing
  const unfinished = withIndex((index) => {
    giveUpDeadlyTake(index, library)
    return findUnfinishedTake(index)
  })
  const readProgress = () => withIndex((index) => readLibraryProgress(index, library, unfinished))
  let progress = readProgress()
  const pending = selectPendingRecordings(library, progress)
  let waiting = pastLibraryHorizon(pending, readLibraryHorizon(), progress.requested)
  const backlog = {
    total: library.length,
    attempted: progress.attempted.size,
    awaitingTitleModel: progress.awaitingTitle.size,
    pending: waiting.length,
    beforeSetup: pending.length - waiting.length,
    requested: progress.requested.length,
  }
  if (isNewBacklog(backlog)) logger.info('watch.pending', backlog)

  const result: PassResult = { processed: 0, failed: 0, ids: [], pendingCount: waiting.length }
  let left = library
  let isOver = false
  for (let [take] = waiting; take; [take] = waiting) {
    // The speech model may go meanwhile. Without it every recording would fail.
    if (isOver || control?.shouldStop() || !whisperPresent()) {
      logger.info('watch.pass.stopped', { done: result.ids.length, left: waiting.length })
      break
    }
    const { sourceId } = take
    const isRequested = progress.requested.includes(sourceId)
    if (isRequested) logger.info('watch.process.requested', logged(take))
    // Its file may have moved or gone since the library was listed.
    const resolvedBackupPath = await source.resolveAudio(take)
    const isSecondTry = !isRequested && resolvedBackupPath !== null && progress.secondTries.includes(sourceId)
    if (resolvedBackupPath) {
      const outcome = await processTake({ ...take, resolvedBackupPath }, source, withIndex)
      if (outcome !== 'moved') {
        result[outcome]++
        result.ids.push(sourceId)
      }
      if (outcome === 'processed') honourRequest(take, withIndex)
    }
    // A take is encoded at the start after a quit, and its samples go under the hands of whoever listens to it.
    const hasMoved = resolvedBackupPath !== null && (await source.resolveAudio(take)) !== resolvedBackupPath
    if (!hasMoved) left = left.filter((recording) => recording.sourceId !== sourceId)
    try {
      progress = readProgress()
    } catch {
      progress = { ...progress, requested: [] }
    }
    // What was in the way still is, for the others as well. The next pass begins with another one of them.
    isOver = isSecondTry && progress.secondTries.includes(sourceId)
    const newcomers = await listNewcomers({ source, library }, progress.requested, withIndex)
    library = [...newcomers, ...library]
    left = [...newcomers, ...left]
    const stillPending = selectPendingRecordings(left, progress)
    waiting = pastLibraryHorizon(stillPending, readLibraryHorizon(), progress.requested)
  }
  if (waiting.length || control?.shouldStop()) return result
  const phone = await workThroughPhone({ source, library }, control, withIndex)
  return { ...result, ...(phone && { phone }) }
}

/**
 * Works on every recording that waits for it, lets takes follow the titles found, and suggests anew which of them are one
 * song.
 */
export async function processPendingWithGrouping(
  control?: PassControl,
  withIndex: WithIndex = libraryIndex,
): Promise<PassResult> {
  const nothing: PassResult = { processed: 0, failed: 0, ids: [], pendingCount: 0 }
  // Also while no model is there: what is recorded until then is to be taken up as well.
  correctLibraryHorizon()
  if (!whisperPresent()) {
    if (isNewBacklog(null)) logger.info('watch.awaiting_whisper_model')
    return nothing
  }
  const workOnAll = async () => {
    const { source } = buildCompositeSource()
    const library = await listLibrary(source, withIndex)
    return { library, result: await workThrough({ source, library }, control, withIndex) }
  }
  const worked = await withLock(PASS_LOCK_PATH, workOnAll, control?.shouldStop)
  if (!worked) return nothing
  const { library, result } = worked
  try {
    withIndex((index) => followFamilyTitlesIn(index, library, WORKBENCH_TAKES_DIR))
  } catch (error) {
    logger.warn('watch.take_follow_failed', { message: errorMessage(error) })
  }
  if (result.processed > 0 && !control?.shouldStop()) {
    const regrouped = await runRefreshSuggestedGroupsForLibrary(withIndex)
    if (regrouped) misjudged = new Set(regrouped.misjudged)
  }
  const unnamed = library.filter(({ sourceId }) => misjudged.has(sourceId))
  misjudged = new Set(await nameMisjudged(unnamed, control, withIndex))
  if (!control?.shouldStop()) await backfillAudioEmbeddings(library, control, withIndex)
  return result
}
