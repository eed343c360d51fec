import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { currentProduct } from '../app/product.ts'
import { fileSize } from '../filesystem/fileSize.ts'
import { namesIn } from '../filesystem/namesIn.ts'
import { WORKBENCH_AUDIO_DIR } from '../filesystem/paths.ts'
import { fileStemForSourceId, isPlainSegment } from '../shared/sourceIds.ts'
import { audioFileName } from './paths.ts'

let iCloudContainer: string | null = null

/** Only the signed app may ask macOS for this path; every other process is told it. */
export function setResolvedICloudContainer(path: string | null) {
  iCloudContainer = path || null
}
export const resolvedICloudContainer = () => iCloudContainer

/**
 * The folder shared with the phone while the user has chosen none. It's the music app's: in it, whatever is renamed or deleted
 * in one product would be in the other as well. So Pro has none, and an empty text.
 */
export function defaultContainerPath() {
  const told = process.env.PELLUCRANE_SYNC_CONTAINER_DEFAULT?.trim()
  if (told) return told
  if (currentProduct().id !== 'music') return ''
  const container = iCloudContainer ?? join(homedir(), 'Library', 'Mobile Documents', 'iCloud~com~pellucrane')
  return join(container, 'Documents')
}

export type ContainerPlace =
  { available: true; root: string } | { available: false; root: null; reason: 'missing' }

/** A Mac without the folder is a normal one: signed out of iCloud, or without a phone. */
export function resolveContainer(chosenPath: string | null | undefined): ContainerPlace {
  const root = chosenPath?.trim() || defaultContainerPath()
  return existsSync(root) ? { available: true, root } : { available: false, root: null, reason: 'missing' }
}

/** The folder to share with the phone by these settings. Null: it's missing, or sharing is off. */
export const sharedContainerRoot = ({
  syncContainerEnabled,
  syncContainerPath,
}: {
  syncContainerEnabled?: boolean | null
  syncContainerPath?: string | null
}) => (syncContainerEnabled === false ? null : resolveContainer(syncContainerPath).root)

/** Whether both ids, which other devices chose, can stand in a path. */
export const canNameAudio = (ownerDeviceId: string | null, sourceId: string) =>
  (ownerDeviceId === null || isPlainSegment(ownerDeviceId)) && isPlainSegment(fileStemForSourceId(sourceId))

/** Where a recording's audio belongs below the container's root. */
export const containerAudioRelativePath = (ownerDeviceId: string | null, sourceId: string) =>
  ownerDeviceId !== null && canNameAudio(ownerDeviceId, sourceId)
    ? `audio/${ownerDeviceId}/${audioFileName(sourceId)}`
    : null

/** A file of no length is one that iCloud has yet to deliver. */
export const hasAudio = (path: string) => (fileSize(path) ?? 0) > 0

type FindAudio = (ownerDeviceId: string | null, sourceId: string) => string | null

/** Searches a folder laid out as `<device>/<stem>.m4a`, the owner's part first: others may hold copies. */
function audioFinderUnder(audioRoot: string): FindAudio {
  const filesOf = new Map<string, Set<string>>()
  let devices: string[] | undefined
  const holds = (device: string, file: string) => {
    const files = filesOf.get(device) ?? new Set(namesIn(join(audioRoot, device)) ?? [])
    filesOf.set(device, files)
    return files.has(file) && hasAudio(join(audioRoot, device, file))
  }
  return (ownerDeviceId, sourceId) => {
    if (!canNameAudio(ownerDeviceId, sourceId)) return null
    const file = audioFileName(sourceId)
    if (ownerDeviceId !== null && holds(ownerDeviceId, file)) return join(audioRoot, ownerDeviceId, file)
    devices ??= namesIn(audioRoot) ?? []
    const device = devices.find((name) => holds(name, file))
    return device === undefined ? null : join(audioRoot, device, file)
  }
}

/** Finds what of the recordings' audio is in the container. Folders are read once, so each pass takes a finder of its own. */
export const containerAudioFinder = (root: string) => audioFinderUnder(join(root, 'audio'))

/**
 * Finds the audio of many recordings, this Mac's own copies before those of the container, if there is one. Folders are read
 * once here, too.
 */
export function audioFinder(root: string | null): FindAudio {
  const findLocal = audioFinderUnder(WORKBENCH_AUDIO_DIR)
  const findShared = root === null ? () => null : containerAudioFinder(root)
  return (ownerDeviceId, sourceId) =>
    findLocal(ownerDeviceId, sourceId) ?? findShared(ownerDeviceId, sourceId)
}

export const resolveAudioPreferLocal = (
  root: string | null,
  ownerDeviceId: string | null,
  sourceId: string,
) => audioFinder(root)(ownerDeviceId, sourceId)
