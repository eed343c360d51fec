import { mkdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { type AudioSidecar, audioFileName, ContainerPaths } from '../container/paths.ts'
import { nameBehindPlaceholder } from '../container/reader.ts'
import { ContainerWriter } from '../container/writer.ts'
import type { WritableIndex } from '../database/access.ts'
import { listSuppliedAudio, recordSuppliedAudio } from '../database/suppliedAudio.ts'
import { logger } from '../diagnostics/logger.ts'
import { fileSize } from '../filesystem/fileSize.ts'
import { jsonText } from '../filesystem/jsonFile.ts'
import { copyToDisk } from '../filesystem/linkOrCopy.ts'
import { namesIn } from '../filesystem/namesIn.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { type BackfillTake, isFromThisMac, oldestFirst } from './backfillTake.ts'

/** A pass that the user may be waiting for doesn't push gigabytes through iCloud. */
const SUPPLY_FILE_LIMIT = 25
const SUPPLY_BYTE_LIMIT = 200 * 1024 * 1024

const TEMPORARY = '.tmp-'

export type SuppliedTake = Pick<BackfillTake, 'sourceId' | 'deviceId' | 'recordedAt' | 'audioPath'>

export interface SupplyResult {
  supplied: number
  bytes: number
  /** Owed as well, and left to a later pass. */
  left: number
  failed: number
}

export interface SupplyProgress {
  filesDone: number
  filesTotal: number
  bytesDone: number
  bytesTotal: number
}

interface OwedAudio {
  sourceId: string
  recordedAt: string | null
  master: string
  sizeBytes: number
}

/**
 * Copies one recording into the shared folder. Never a second name of the same file: iCloud takes the bytes of what it
 * stores off this disk when space runs short, and would take the master's. On a Mac's own volume a copy costs no space.
 */
async function supplyOne(
  writer: ContainerWriter,
  index: WritableIndex,
  { sourceId, master, sizeBytes }: OwedAudio,
  evictable: boolean,
) {
  const { root, deviceId } = writer
  const paths = new ContainerPaths(root)
  const target = paths.audioFile(deviceId, sourceId)
  const temporary = `${target}${TEMPORARY}${process.pid}-${Date.now()}`
  try {
    writer.assertRootExists()
    mkdirSync(paths.audioDir(deviceId), { recursive: true })
    await copyToDisk(master, temporary)
    renameSync(temporary, target)
    const sidecar: AudioSidecar = {
      sourceId,
      ownerDeviceId: deviceId,
      suppliedAt: new Date().toISOString(),
      sizeBytes,
      evictable,
    }
    writer.writeFile(paths.relativeFromRoot(paths.audioMeta(deviceId, sourceId)), jsonText(sidecar))
    recordSuppliedAudio(index, { sourceId, sizeBytes })
    return true
  } catch (error) {
    rmSync(temporary, { force: true })
    const relative = paths.relativeFromRoot(target)
    logger.warn('sync.audio_supply_failed', {
      sourceId: sourceId.slice(0, 16),
      relative,
      message: errorMessage(error),
    })
    return false
  }
}

/** A process that was killed while it copied has left its part behind, and iCloud would send that to every device. */
function removeLeftovers(folder: string, names: readonly string[], taken: readonly OwedAudio[]) {
  const files = new Set(taken.map(({ sourceId }) => audioFileName(sourceId)))
  for (const name of names) {
    const [file = name, ...rest] = name.split(TEMPORARY)
    if (rest.length && files.has(file)) rmSync(join(folder, name), { force: true })
  }
}

/** What was asked for goes first, in the order of the asking. */
function inSupplyOrder(owed: readonly OwedAudio[], priorityIds: readonly string[]) {
  const places = new Map([...new Set(priorityIds)].map((id, at) => [id, at]))
  const placeOf = ({ sourceId }: OwedAudio) => places.get(sourceId) ?? places.size
  return owed.toSorted((a, b) => placeOf(a) - placeOf(b) || oldestFirst(a, b))
}

/** The first always goes, however large it is; past one that is too large, smaller ones may still fit. */
function withinBudget(owed: readonly OwedAudio[], fileLimit: number, byteLimit: number) {
  const taken: OwedAudio[] = []
  let bytes = 0
  for (const take of owed) {
    if (taken.length >= fileLimit || (taken.length > 0 && bytes + take.sizeBytes > byteLimit)) continue
    taken.push(take)
    bytes += take.sizeBytes
  }
  return { taken, bytes }
}

/**
 * Brings this Mac's recordings to the phone, which can read nothing else of it. Each pass goes on where the last one
 * stopped. `evictable` is false for recordings of which the phone is to keep a master of its own.
 */
export async function supplyAudio({
  root,
  deviceId,
  index,
  takes,
  fileLimit = SUPPLY_FILE_LIMIT,
  byteLimit = SUPPLY_BYTE_LIMIT,
  priorityIds = [],
  onProgress,
  evictable = true,
}: {
  root: string
  deviceId: string
  index: WritableIndex
  takes: readonly SuppliedTake[]
  fileLimit?: number
  byteLimit?: number
  priorityIds?: readonly string[]
  onProgress?: (progress: SupplyProgress) => void
  evictable?: boolean
}): Promise<SupplyResult> {
  const supplied = listSuppliedAudio(index)
  const folder = new ContainerPaths(root).audioDir(deviceId)
  const names = namesIn(folder) ?? []
  const inContainer = new Set(names.map(nameBehindPlaceholder))
  const owed = takes.filter(isFromThisMac).flatMap(({ sourceId, recordedAt, audioPath }) => {
    const sizeBytes = audioPath === null ? null : fileSize(audioPath)
    const isThere =
      supplied.get(sourceId)?.sizeBytes === sizeBytes && inContainer.has(audioFileName(sourceId))
    // Without a length there is nothing to copy yet: iCloud has still to deliver it.
    if (audioPath === null || !sizeBytes || isThere) return []
    return [{ sourceId, recordedAt, master: audioPath, sizeBytes }]
  })

  const { taken, bytes: bytesTotal } = withinBudget(inSupplyOrder(owed, priorityIds), fileLimit, byteLimit)
  const progress: SupplyProgress = { filesDone: 0, filesTotal: taken.length, bytesDone: 0, bytesTotal }
  const result: SupplyResult = { supplied: 0, bytes: 0, left: owed.length - taken.length, failed: 0 }
  onProgress?.({ ...progress })
  removeLeftovers(folder, names, taken)
  const writer = new ContainerWriter(root, deviceId)
  for (const take of taken) {
    if (await supplyOne(writer, index, take, evictable)) {
      result.supplied++
      result.bytes += take.sizeBytes
    } else result.failed++
    progress.filesDone++
    progress.bytesDone += take.sizeBytes
    onProgress?.({ ...progress })
  }
  if (owed.length) logger.info('sync.audio_supplied', { ...result })
  return result
}
