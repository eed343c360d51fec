/*
 * Keeps a small JSON file for each clip and checks the clip's id before any path is made from it.
 * Writing throws on an id that no snippet can have, while reading and removing treat it as a clip
 * without a sidecar.
 */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { isRecord } from '../shared/isRecord.ts'
import { isIdOfSnippetFile, sidecarFileName } from './fileNames.ts'

/**
 * What a listing tells of a clip, beside its audio: listings never open the index, and a file's own date changes when
 * a library is copied.
 */
export interface SnippetSidecar {
  title: string | null
  createdAt: string | null
  durationSeconds: number | null
}

export function sidecarPathFor(folder: string, sourceId: string) {
  if (!isIdOfSnippetFile(sourceId)) throw new Error(`No snippet can have the id ${JSON.stringify(sourceId)}`)
  return join(folder, sidecarFileName(sourceId))
}

export function writeSnippetSidecar(folder: string, sourceId: string, sidecar: SnippetSidecar) {
  const path = sidecarPathFor(folder, sourceId)
  replaceJsonFile(path, sidecar)
  return path
}

/**
 * Each fact is checked by itself, so a damaged one becomes null and the others stay: a blank title
 * beside a length of 2 still gives the length. When no fact is left, the answer is null as if
 * there were no file.
 */
export function readSnippetSidecar(folder: string, sourceId: string): SnippetSidecar | null {
  const stored = isIdOfSnippetFile(sourceId) ? readJsonFile(sidecarPathFor(folder, sourceId)) : null
  if (!isRecord(stored)) return null
  const { title, createdAt, durationSeconds } = stored
  const sidecar = {
    title: (typeof title === 'string' && title.trim()) || null,
    createdAt: typeof createdAt === 'string' && !Number.isNaN(Date.parse(createdAt)) ? createdAt : null,
    durationSeconds:
      typeof durationSeconds === 'number' && Number.isFinite(durationSeconds) && durationSeconds > 0
        ? durationSeconds
        : null,
  }
  return Object.values(sidecar).some((fact) => fact !== null) ? sidecar : null
}

/**
 * A sidecar that isn't there is no error, so makeSnippet can call this after a cut that failed
 * before writing one.
 */
export function removeSnippetSidecar(folder: string, sourceId: string) {
  if (isIdOfSnippetFile(sourceId)) rmSync(sidecarPathFor(folder, sourceId), { force: true })
}
