import { existsSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { jsonText } from '../filesystem/jsonFile.ts'
import { takeSidecarName } from './fileNames.ts'
import { removeTakeFile } from './folder.ts'
import type { NewTakeSidecar } from './sidecar.ts'

// Words-only tracks whose words aren't stored yet. A sidecar makes a track, so theirs has a dot before its name, and nobody
// lists it until it loses that.

const plannedName = (sourceId: string) => `.${takeSidecarName(sourceId)}`

export function writePlannedNote(folder: string, sourceId: string, sidecar: NewTakeSidecar) {
  writeFileSync(join(folder, plannedName(sourceId)), jsonText(sidecar), { flush: true })
}

export function showPlannedNote(folder: string, sourceId: string) {
  const planned = join(folder, plannedName(sourceId))
  // Another process that starts meanwhile may have done it.
  if (existsSync(planned)) renameSync(planned, join(folder, takeSidecarName(sourceId)))
}

export const dropPlannedNote = (folder: string, sourceId: string) =>
  removeTakeFile(folder, plannedName(sourceId))
