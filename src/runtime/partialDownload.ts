import { renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { readJsonFile } from '../filesystem/jsonFile.ts'
import { isRecord } from '../shared/isRecord.ts'

/** Where a file grows until it's whole. It outlives the process: the next download goes on from its end. */
export const partialDownloadPath = (destPath: string) => `${destPath}.download`

const infoPath = (destPath: string) => `${partialDownloadPath(destPath)}.json`

/** Null when nothing has been begun. */
export const partialDownloadBytes = (destPath: string) =>
  statSync(partialDownloadPath(destPath), { throwIfNoEntry: false })?.size ?? null

/** How large the whole file is, as the server said that sent its beginning; null when that isn't known. */
export function announcedBytes(destPath: string) {
  const info = readJsonFile(infoPath(destPath))
  return isRecord(info) && typeof info.totalBytes === 'number' ? info.totalBytes : null
}

export const noteAnnouncedBytes = (destPath: string, totalBytes: number | null) =>
  writeFileSync(infoPath(destPath), JSON.stringify({ totalBytes }))

export function removePartialDownload(destPath: string) {
  rmSync(partialDownloadPath(destPath), { force: true })
  rmSync(infoPath(destPath), { force: true })
}

/** Only a file that is whole may get its final name: nobody looks again at what is there. */
export function finishPartialDownload(destPath: string) {
  rmSync(infoPath(destPath), { force: true })
  renameSync(partialDownloadPath(destPath), destPath)
}
