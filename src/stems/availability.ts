/*
 * Looks for the separator's binary and its model, and reports both along with a reason to show
 * when it can't run.
 */
import { existsSync } from 'node:fs'
import { demucsBin } from '../runtime/binaries.ts'
import { isSeparatorModelDownloaded, separatorModelPath } from '../runtime/separatorModel.ts'

/** Whether the stem separator could run now, and the first thing that's missing. */
export function separatorAvailability() {
  const binaryPath = demucsBin()
  const binaryPresent = existsSync(binaryPath)
  const modelPresent = isSeparatorModelDownloaded()
  let reason: string | null = null
  // One reason at a time: when both are missing the binary is named, and modelPresent still tells
  // about the model.
  if (!binaryPresent) {
    reason = `Separator binary not found at ${binaryPath}`
  } else if (!modelPresent) {
    reason = 'Separation model is not downloaded yet. Download it from Settings → Transcription.'
  }
  return {
    available: reason === null,
    binaryPath,
    binaryPresent,
    modelPath: separatorModelPath(),
    modelPresent,
    reason,
  }
}

export const isSeparatorAvailable = () => separatorAvailability().available
