/*
 * Finds what other devices request through files in the shared folder and settles it in the index.
 * Reading turns the files into a flat list, with the device taken from the folder's name. Taking
 * in then records each request and, if it was new, marks it ignored or honoured or leaves it open.
 * The counts in the result cover what was new, except `seen`, which covers whatever was read.
 */
import { statSync } from 'node:fs'
import { join } from 'node:path'
import type { WritableIndex } from '../database/access.ts'
import {
  type IgnoredReason,
  markProcessingRequestHonoured,
  markProcessingRequestIgnored,
  type ProcessingRequest,
  recordProcessingRequest,
} from '../database/processingRequests.ts'
import { isProcessed } from '../database/progress.ts'
import { withTransaction } from '../database/transaction.ts'
import { logger } from '../diagnostics/logger.ts'
import { readJsonFile } from '../filesystem/jsonFile.ts'
import { namesIn } from '../filesystem/namesIn.ts'
import { isRecord } from '../shared/isRecord.ts'
import { isPhoneId } from '../shared/sourceIds.ts'
import { textOr } from '../shared/textOr.ts'

const SUFFIX = '.json'

/** A file of no length has yet to arrive. One that is damaged still says by its name what is asked for, and by its date when. */
function readRequest(folder: string, name: string): Omit<ProcessingRequest, 'requestedBy'> | null {
  const path = join(folder, name)
  try {
    const { size, mtime } = statSync(path)
    if (size === 0) return null
    const file = readJsonFile(path)
    const { sourceId, requestedAt } = isRecord(file) ? file : {}
    // A request in `memo-7.json` with a blank or unusable `sourceId` is for `memo-7`. A name of
    // nothing but the suffix would give an empty id, which `readRequestFiles` drops.
    return {
      sourceId: textOr(sourceId, '').trim() || name.slice(0, -SUFFIX.length),
      requestedAt: textOr(requestedAt, '').trim() || mtime.toISOString(),
    }
  } catch {
    // A file that disappears between the listing and this read counts as not there. Nothing is
    // recorded for it, so a later call tries again.
    return null
  }
}

/** What other devices ask this Mac to process next. */
export function readRequestFiles(root: string, selfDeviceId: string): ProcessingRequest[] {
  const folder = join(root, 'requests')
  const devices = (namesIn(folder) ?? []).filter((name) => name !== selfDeviceId)
  return devices.flatMap((requestedBy) => {
    const asked = join(folder, requestedBy)
    return (namesIn(asked) ?? [])
      .filter((name) => name.endsWith(SUFFIX))
      .flatMap((name) => readRequest(asked, name) ?? [])
      .filter(({ sourceId }) => sourceId)
      .map((request) => ({ ...request, requestedBy }))
  })
}

export interface RequestIngestResult {
  seen: number
  opened: number
  openedSourceIds: string[]
  ignored: number
  /** For takes that were processed already. */
  honouredAtOnce: number
}

/** Takes in what other devices ask for. Their files are theirs and stay, so one that was seen before changes nothing. */
export function ingestProcessingRequests({
  root,
  selfDeviceId,
  index,
  knows,
}: {
  root: string
  selfDeviceId: string
  index: WritableIndex
  knows: (sourceId: string) => boolean
}): RequestIngestResult {
  const requests = readRequestFiles(root, selfDeviceId)
  const result: RequestIngestResult = {
    seen: requests.length,
    opened: 0,
    openedSourceIds: [],
    ignored: 0,
    honouredAtOnce: 0,
  }
  const ignore = ({ sourceId, requestedBy }: ProcessingRequest, reason: IgnoredReason) => {
    markProcessingRequestIgnored(index, sourceId, reason)
    result.ignored++
    // An ignored id can be whatever text another device wrote, so the log gets its first 16
    // characters alone.
    logger.info('sync.request_ignored', { sourceId: sourceId.slice(0, 16), reason, requestedBy })
  }
  const takeIn = (request: ProcessingRequest) => {
    const { sourceId, requestedBy } = request
    if (!recordProcessingRequest(index, request)) return
    // The order decides the reason: a phone's recording is `not_owned` even if `knows` would find
    // it. `isProcessed` is asked last, for ids that belong here.
    if (isPhoneId(sourceId)) ignore(request, 'not_owned')
    else if (!knows(sourceId)) ignore(request, 'unknown')
    else if (isProcessed(index, sourceId)) {
      markProcessingRequestHonoured(index, sourceId)
      result.honouredAtOnce++
      logger.info('sync.request_already_processed', { sourceId, requestedBy })
    } else {
      result.opened++
      result.openedSourceIds.push(sourceId)
      logger.info('sync.request_opened', { sourceId, requestedBy })
    }
  }
  // One transaction holds the records and their marks together. A request recorded without its
  // mark would count as seen the next time and be skipped.
  if (requests.length) withTransaction(index, () => requests.forEach(takeIn))
  return result
}
