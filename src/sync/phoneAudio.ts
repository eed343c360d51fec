import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isVisibleMerged, type MergedRecording } from '../container/mergedRecording.ts'
import { ContainerPaths } from '../container/paths.ts'
import { canNameAudio, containerAudioFinder } from '../container/place.ts'
import { ContainerReader } from '../container/reader.ts'
import { fileSize } from '../filesystem/fileSize.ts'
import { readJsonFile, replaceFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { namesIn } from '../filesystem/namesIn.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { discardFolder } from '../filesystem/tempFolder.ts'
import type { CopyProgress } from '../shared/containerSync.ts'
import { isRecord } from '../shared/isRecord.ts'

export interface PhoneAudioCopyResult {
  copied: number
  /** Held from an earlier pass. */
  present: number
  /** Still on its way to this Mac. */
  owed: number
  failed: number
}

/** What stands beside a copy, written once the copy is whole. */
interface LocalAudioSidecar {
  sourceId: string
  ownerDeviceId: string
  sizeBytes: number
  sha256: string
  copiedAt: string
}

interface Master {
  sourceId: string
  ownerDeviceId: string
  /** In the container. */
  path: string
  sizeBytes: number
}

/** The Mac's own copies lie in its home folder as audio does in the container. */
const local = new ContainerPaths(WORKBENCH_HOME)

/** A copy without its sidecar was interrupted. */
function isHeld({ sourceId, ownerDeviceId, sizeBytes }: Master) {
  const sidecar = readJsonFile(local.audioMeta(ownerDeviceId, sourceId))
  return (
    isRecord(sidecar) &&
    sidecar.sizeBytes === sizeBytes &&
    fileSize(local.audioFile(ownerDeviceId, sourceId)) === sizeBytes
  )
}

/** A pass that was ended while it copied has left its part behind. */
function removeLeftovers(masters: readonly Master[]) {
  for (const owner of new Set(masters.map(({ ownerDeviceId }) => ownerDeviceId))) {
    const folder = local.audioDir(owner)
    const leftovers = (namesIn(folder) ?? []).filter((name) => name.endsWith('.tmp'))
    for (const name of leftovers) discardFolder(join(folder, name))
  }
}

function copyMaster({ sourceId, ownerDeviceId, path, sizeBytes }: Master): keyof PhoneAudioCopyResult {
  try {
    const bytes = readFileSync(path)
    if (bytes.length !== sizeBytes) return 'owed'
    replaceFile(local.audioFile(ownerDeviceId, sourceId), bytes)
    const sidecar: LocalAudioSidecar = {
      sourceId,
      ownerDeviceId,
      sizeBytes,
      sha256: createHash('sha256').update(bytes).digest('hex'),
      copiedAt: new Date().toISOString(),
    }
    replaceJsonFile(local.audioMeta(ownerDeviceId, sourceId), sidecar)
    return 'copied'
  } catch {
    return 'failed'
  }
}

/**
 * Copies what the phone recorded to this Mac. The phone keeps no other copy than the one in iCloud, which may take a file's
 * bytes from a Mac at any time.
 */
export function ingestPhoneAudio(
  root: string,
  records: Iterable<MergedRecording>,
  {
    selfDeviceId,
    onProgress,
  }: { selfDeviceId: string | null; onProgress?: (progress: CopyProgress) => void },
): PhoneAudioCopyResult {
  const result: PhoneAudioCopyResult = { copied: 0, present: 0, owed: 0, failed: 0 }
  const reader = new ContainerReader(root)
  const findAudio = containerAudioFinder(root)
  const masters: Master[] = []
  const progress = { filesDone: 0, filesTotal: 0, bytesDone: 0, bytesTotal: 0 }
  const report = () => onProgress?.({ ...progress })
  for (const record of records) {
    const { sourceId, createdByDeviceId: ownerDeviceId } = record
    if (!isVisibleMerged(record) || ownerDeviceId === null || ownerDeviceId === selfDeviceId) continue
    if (!canNameAudio(ownerDeviceId, sourceId)) continue
    const sidecar = reader.readRecord(
      reader.paths.relativeFromRoot(reader.paths.audioMeta(ownerDeviceId, sourceId)),
    )
    // iCloud may deliver thousands of these one by one.
    report()
    if (sidecar?.evictable !== false) continue
    const path = findAudio(ownerDeviceId, sourceId)
    const sizeBytes = path === null ? null : fileSize(path)
    const isWhole = typeof sidecar.sizeBytes !== 'number' || sidecar.sizeBytes === sizeBytes
    if (path === null || sizeBytes === null || !isWhole) result.owed++
    else {
      const master = { sourceId, ownerDeviceId, path, sizeBytes }
      if (isHeld(master)) result.present++
      else masters.push(master)
    }
  }

  progress.filesTotal = masters.length
  progress.bytesTotal = masters.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0)
  report()
  removeLeftovers(masters)
  for (const master of masters) {
    result[copyMaster(master)]++
    progress.filesDone++
    progress.bytesDone += master.sizeBytes
    report()
  }
  return result
}
