import { mkdirSync } from 'node:fs'
import { join, sep } from 'node:path'
import { demucsBin } from '../runtime/binaries.ts'
import { errorTail } from '../runtime/runChild.ts'
import { runTool } from '../runtime/runTool.ts'
import { separatorModelPath } from '../runtime/separatorModel.ts'
import type { ResourceMeter } from './resourceMeter.ts'

/** In the order in which the separator numbers them. */
export const DEMUCS_STEMS = ['drums', 'bass', 'other', 'vocals'] as const
export type Stem = (typeof DEMUCS_STEMS)[number]

export const SEPARATOR_SAMPLE_RATE = 44_100
export const SEPARATOR_CHANNELS = 2

/** The file that the separator writes a stem into. */
export const stemFileName = (stem: Stem) => `target_${DEMUCS_STEMS.indexOf(stem)}_${stem}.wav`

export interface DemucsRun {
  inputPath: string
  /** Made when it isn't there. */
  outputFolder: string
  threads: number
  /** Of the input. */
  soundSeconds: number
  meter: ResourceMeter
  signal: AbortSignal | undefined
}

/** Takes a WAV file of the separator's own format apart. */
export async function runDemucs({
  inputPath,
  outputFolder,
  threads,
  soundSeconds,
  meter,
  signal,
}: DemucsRun) {
  mkdirSync(outputFolder, { recursive: true })
  // It puts its file names right behind the folder's.
  const args = [separatorModelPath(), inputPath, join(outputFolder, sep), String(threads)]
  const env = { ...process.env, OMP_NUM_THREADS: String(threads) }
  const { code, stderr } = await meter.during((onStart) =>
    runTool(demucsBin(), args, { env, soundSeconds, onStart, signal }),
  )
  if (code !== 0) throw new Error(`demucs failed (${code}): ${errorTail(stderr)}`)
}
