import { existsSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { flushFile } from '../filesystem/flushFile.ts'
import { holdLock } from '../filesystem/holdLock.ts'
import { sha256File } from '../filesystem/sha256File.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { downloadFrom, type ReportBytes } from './downloadFrom.ts'
import { dedupeDownload, type ProgressListener } from './downloadJobs.ts'
import { getModelSpec, type ModelSpec, modelFileStatus, recommendedModelIdForMachine } from './models.ts'
import {
  finishPartialDownload,
  partialDownloadBytes,
  partialDownloadPath,
  removePartialDownload,
} from './partialDownload.ts'

const ASK_AGAIN_MS = 500

export interface DownloadOptions {
  id: string
  /** Tried in this order, each going on where the one before ended. */
  urls: readonly string[]
  destPath: string
  /** A smaller file is no model, but a server's excuse for not sending one. */
  minBytes: number
  /** What the finished file must have, where its publisher tells it. */
  sha256?: string | undefined
  onProgress?: ProgressListener
  signal?: AbortSignal
}

/** Two processes must not write into one file. Whoever comes second waits, and mostly finds the model there then. */
async function waitForTurn(destPath: string, signal?: AbortSignal) {
  for (;;) {
    const unlock = holdLock(`${partialDownloadPath(destPath)}.lock`)
    if (unlock) return unlock
    await setTimeout(ASK_AGAIN_MS, undefined, { signal })
  }
}

async function fillPartialFile({ id, urls, destPath, minBytes, onProgress, signal }: DownloadOptions) {
  const report: ReportBytes = (receivedBytes, totalBytes, percent) => {
    const part = totalBytes ? Math.min(100, Math.round((receivedBytes / totalBytes) * 100)) : null
    onProgress?.({ modelId: id, receivedBytes, totalBytes, percent: percent ?? part })
  }
  let reason = 'no mirrors available'
  for (const url of urls) {
    try {
      await downloadFrom(url, destPath, report, signal)
      // A file of unknown size may have seemed whole when the signal cut it off.
      signal?.throwIfAborted()
      const bytes = partialDownloadBytes(destPath) ?? 0
      if (bytes >= minBytes) return
      removePartialDownload(destPath)
      throw new Error(`Downloaded file is unexpectedly small (${bytes} bytes)`)
    } catch (error) {
      signal?.throwIfAborted()
      reason = errorMessage(error)
    }
  }
  throw new Error(`Failed to download model "${id}": ${reason}`)
}

/**
 * Brings a file here, going on where an earlier attempt ended, in this process or another. Nothing is tried twice: the
 * next call goes on from what this one leaves.
 */
export async function downloadWithMirrors(options: DownloadOptions) {
  const { destPath, sha256, signal } = options
  mkdirSync(dirname(destPath), { recursive: true })
  const unlock = await waitForTurn(destPath, signal)
  try {
    if (existsSync(destPath)) return
    await fillPartialFile(options)
    const partial = partialDownloadPath(destPath)
    const digest = sha256 === undefined ? undefined : await sha256File(partial, signal)
    if (digest !== sha256) {
      removePartialDownload(destPath)
      throw new Error(`The title model download failed its checksum (got ${digest}).`)
    }
    await flushFile(partial)
    finishPartialDownload(destPath)
  } finally {
    unlock()
  }
}

/** Resolves at once when the file is there. The least share is of the size that was published. */
export const downloadModelFile = (spec: ModelSpec, leastShare: number, onProgress?: ProgressListener) =>
  dedupeDownload(
    spec.id,
    async (report, signal) => {
      const { downloaded, path } = modelFileStatus(spec)
      if (!downloaded) {
        const { id, urls, approxBytes, sha256 } = spec
        const minBytes = approxBytes * leastShare
        await downloadWithMirrors({ id, urls, destPath: path, minBytes, sha256, onProgress: report, signal })
      }
      return modelFileStatus(spec)
    },
    onProgress,
  )

/** Downloads a speech model. */
export async function downloadModel(id: string, onProgress?: ProgressListener) {
  const spec = getModelSpec(id)
  if (!spec) throw new Error(`Unknown Whisper model "${id}"`)
  const status = await downloadModelFile(spec, 0.5, onProgress)
  return { ...status, recommended: id === recommendedModelIdForMachine() }
}
