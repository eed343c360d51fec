import { open } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import {
  announcedBytes,
  noteAnnouncedBytes,
  partialDownloadBytes,
  partialDownloadPath,
  removePartialDownload,
} from './partialDownload.ts'
import { readRangeAnswer } from './rangeAnswer.ts'
import { requestFile } from './requestFile.ts'

const REPORT_EVERY_BYTES = 2 * 1024 * 1024

/** The percentage is worked out unless told. */
export type ReportBytes = (receivedBytes: number, totalBytes: number | null, percent?: number) => void

/** Keeps what arrives from the byte `start` on. A line that breaks off is no failure here: the sizes will tell. */
async function saveBody(
  body: IncomingMessage,
  { start, totalBytes }: { start: number; totalBytes: number | null },
  destPath: string,
  report: ReportBytes,
) {
  const file = await open(partialDownloadPath(destPath), start > 0 ? 'a' : 'w')
  let received = start
  try {
    if (totalBytes !== null) noteAnnouncedBytes(destPath, totalBytes)
    report(received, totalBytes)
    let reported = received
    for await (const chunk of body) {
      await file.appendFile(chunk)
      received += chunk.length
      if (received - reported <= REPORT_EVERY_BYTES) continue
      report(received, totalBytes)
      reported = received
    }
  } catch (error) {
    if (error !== body.errored) throw error
  } finally {
    await file.close()
  }
  return received
}

/** False when what was here belonged to another file. It's gone then, and the next try gets the file from its start. */
async function downloadRest(url: string, destPath: string, report: ReportBytes, signal?: AbortSignal) {
  const bytes = partialDownloadBytes(destPath) ?? 0
  const held = { bytes, totalBytes: bytes > 0 ? announcedBytes(destPath) : null }
  if (held.totalBytes === bytes) {
    report(bytes, bytes)
    return true
  }
  if (held.totalBytes !== null && bytes > held.totalBytes) {
    removePartialDownload(destPath)
    return false
  }

  const response = await requestFile(url, bytes, signal)
  try {
    const status = response.statusCode ?? 0
    const answer = readRangeAnswer(status, response.headers, held)
    if (answer === 'no-file') throw new Error(`${url} → HTTP ${status}`)
    if (answer === 'other-file') {
      removePartialDownload(destPath)
      return false
    }
    if (answer === 'whole') {
      noteAnnouncedBytes(destPath, bytes)
      report(bytes, bytes)
      return true
    }

    const received = await saveBody(response, answer, destPath, report)
    const { totalBytes } = answer
    const saved = partialDownloadBytes(destPath)
    if (saved === null) throw new Error('Download produced no file')
    if (totalBytes === null && !response.complete) {
      throw new Error(`${url} → the network connection was lost after ${saved} bytes`)
    }
    if (totalBytes !== null && saved > totalBytes) {
      removePartialDownload(destPath)
      throw new Error(`${url} → sent more than the ${totalBytes} bytes it announced`)
    }
    if (totalBytes !== null && saved < totalBytes) {
      throw new Error(`${url} → stopped at ${saved} of ${totalBytes} bytes`)
    }
    report(received, totalBytes, 100)
    return true
  } finally {
    response.destroy()
  }
}

/** Adds to the partial file what it lacks. Whatever fails, the bytes that arrived stay unless they are wrong. */
export async function downloadFrom(url: string, destPath: string, report: ReportBytes, signal?: AbortSignal) {
  const isDone =
    (await downloadRest(url, destPath, report, signal)) || (await downloadRest(url, destPath, report, signal))
  if (!isDone) throw new Error(`${url} → could not start the download over`)
}
