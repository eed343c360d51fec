import { createHash } from 'node:crypto'
import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { appVersion } from '../app/buildInfo.ts'
import { fileStamp, readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { namesIn } from '../filesystem/namesIn.ts'
import {
  CONTAINER_LIBRARY_SNAPSHOT_PATH,
  WORKBENCH_CACHE_DIR,
  WORKBENCH_INDEX_DB_PATH,
} from '../filesystem/paths.ts'
import type { ContainerPassRecord } from '../shared/containerSync.ts'
import { isRecord } from '../shared/isRecord.ts'
import { DEV_RESET_HORIZON_PATH } from './devResetHorizon.ts'

const LAST_PASS_PATH = join(WORKBENCH_CACHE_DIR, 'last-sync-pass.json')

function filesBelow(folder: string) {
  try {
    return readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => join(entry.parentPath, entry.name))
  } catch {
    return []
  }
}

/**
 * Stays the same while a pass would read the same: the logs and the other devices' sound, by this version. Once a day it
 * changes anyway, should a file ever change and not show it.
 */
export function markOfFolder(root: string, selfDeviceId: string) {
  const others = (namesIn(join(root, 'audio')) ?? []).filter((name) => name !== selfDeviceId)
  const sound = others.map((name) => join(root, 'audio', name))
  const files = [
    join(root, 'manifest.json'),
    DEV_RESET_HORIZON_PATH,
    ...[join(root, 'devices'), ...sound].flatMap(filesBelow),
  ]
  const stamps = files.sort().map((path) => `${path} ${fileStamp(path)}`)
  const day = new Date().toISOString().slice(0, 10)
  return createHash('sha256')
    .update([appVersion(), day, ...stamps].join('\n'))
    .digest('hex')
}

/** Changes when the profile was emptied or replaced by an earlier one. */
const markOfProfile = () =>
  `${fileStamp(CONTAINER_LIBRARY_SNAPSHOT_PATH)} ${statSync(WORKBENCH_INDEX_DB_PATH).ino}`

/** What the last pass did, if the folder was the same then and nothing was left to do. */
export function readLastPass(folderMark: string): ContainerPassRecord | null {
  const last = readJsonFile(LAST_PASS_PATH)
  const isSame = isRecord(last) && last.folder === folderMark && last.profile === markOfProfile()
  return isSame ? (last.pass as ContainerPassRecord) : null
}

export const noteLastPass = (folderMark: string, pass: ContainerPassRecord) =>
  replaceJsonFile(LAST_PASS_PATH, { folder: folderMark, profile: markOfProfile(), pass })
