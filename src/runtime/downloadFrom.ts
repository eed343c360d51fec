import { open } from 'node:fs/promises'
import type { Readable } from 'node:stream'
import {
  announcedBytes,
  noteAnnouncedBytes,
  partialDownloadBytes,
  partialDownloadPath,
  removePartialDownload,
} from './partialDownload.ts'
import { readRangeAnswer } from './rangeAnswer.ts'
import { bodyOf, requestFile } from './requestFile.ts'

const REPORT_EVERY_BYTES = 2 * 1024 * 1024

/** The percentage is worked out unless told. */
export type ReportBytes = (receivedBytes: number, totalBytes: number | null, percent?: number) => void

/** Keeps what arrives from the byte `start` on, and answers how much of the file is here then. */
async function saveBody(
  body: Readable,
  { start, totalBytes }: { start: number; totalBytes: number | null },
  destPath: string,
  report: ReportBytes,
) {
  const file = await open(partialDownloadPath(destPath), start > 0 ? 'a' : 'w')
  let received = start
  try {
    noteAnnouncedBytes(destPath, totalBytes)
    report(received, totalBytes)
    let reported = received
    for await (const chunk of body) {
      await file.appendFile(chunk)
      received += chunk.length
      if (received - reported <= REPORT_EVERY_BYTES) continue
      report(received, totalBytes)
      reported = received
    }
    return received
  } finally {
    await file.close()
  }
}

/** Fails unless all is here that the server announced. Where it announced nothing, only a proper end tells. */
function checkSize(url: string, destPath: string, totalBytes: number | null, hasProperEnd: boolean) {
  const bytes = partialDownloadBytes(destPath)
  if (bytes === null) throw new Error('Download produced no file')
  if (totalBytes === null) {
    if (hasProperEnd) return
    throw new Error(`${url} → the network connection was lost after ${bytes} bytes`)
  }
  if (bytes < totalBytes)
    throw new Error(`${url} → the network connection stopped at ${bytes} of ${totalBytes} bytes`)
  if (bytes > totalBytes) {
    removePartialDownload(destPath)
    throw new Error(`${url} → sent more than the ${totalBytes} bytes it announced`)
  }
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
  const body = bodyOf(response)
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

    const received = await saveBody(body, answer, destPath, report)
    checkSize(url, destPath, answer.totalBytes, response.complete)
    report(received, answer.totalBytes, 100)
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
