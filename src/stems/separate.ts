import { existsSync, mkdirSync } from 'node:fs'
import { dirname, join, parse } from 'node:path'
import { concatWavs } from '../audio/concatWavs.ts'
import { cutWav } from '../audio/cutWav.ts'
import { durationOr30 } from '../audio/duration.ts'
import { probeFileFacts } from '../audio/fileFacts.ts'
import { discardFolder, fillTempFolder } from '../filesystem/tempFolder.ts'
import { getSeparatorModelStatus } from '../runtime/separatorModel.ts'
import { separatorAvailability } from './availability.ts'
import { separatorThreads } from './capacity.ts'
import {
  DEMUCS_STEMS,
  runDemucs,
  SEPARATOR_CHANNELS,
  SEPARATOR_SAMPLE_RATE,
  type Stem,
  stemFileName,
} from './demucs.ts'
import { planSeparationChunks, SEPARATION_CHUNK_SECONDS, type SeparationChunkPlan } from './plan.ts'
import { type MeasuredResources, ResourceMeter } from './resourceMeter.ts'

/** The separator isn't set up, which says nothing about the recording. */
export class SeparatorUnavailableError extends Error {
  override name = 'SeparatorUnavailableError'
}

export interface SeparationProgress {
  chunkIndex: number
  chunkCount: number
}

export interface SeparationOptions {
  startSeconds?: number | undefined
  /** Without it, all the rest is separated at once. */
  durationSeconds?: number | undefined
  threads?: number | undefined
  signal?: AbortSignal | undefined
  /** Called before each chunk. */
  onProgress?: ((progress: SeparationProgress) => void) | undefined
}

/** Sound taken apart, in a folder of its own until `cleanupStems`. */
export interface StemSeparation extends MeasuredResources {
  dir: string
  /** A window of several chunks leaves only its vocals. */
  stems: ReadonlyMap<Stem, string>
  vocalsPath: string | null
  /** How long the stems are. */
  durationSeconds: number
  model: string
  latencyMs: number
}

const FORMAT = { sampleRate: SEPARATOR_SAMPLE_RATE, channels: SEPARATOR_CHANNELS }

interface Window {
  startSeconds: number
  /** Undefined for all the rest. */
  durationSeconds: number | undefined
  /** How much there is to separate. */
  soundSeconds: number
}

async function findWindow(
  audioPath: string,
  { startSeconds: start = 0, durationSeconds: wanted = 0 }: SeparationOptions,
): Promise<Window> {
  // Of a start between two samples, each chunk would be rounded in its own way and not fit the next.
  const startSeconds = start > 0 ? Math.round(start * SEPARATOR_SAMPLE_RATE) / SEPARATOR_SAMPLE_RATE : 0
  const { durationSeconds: whole } = await probeFileFacts(audioPath)
  const rest = whole === null ? 0 : Math.max(0, whole - startSeconds)
  if (!(wanted > 0)) return { startSeconds, durationSeconds: undefined, soundSeconds: durationOr30(rest) }
  // Where the recording has ended there would be chunks without any sound.
  const soundSeconds = rest > 0 ? Math.min(wanted, rest) : wanted
  return { startSeconds, durationSeconds: soundSeconds, soundSeconds }
}

interface Run extends Pick<SeparationOptions, 'signal' | 'onProgress'> {
  audioPath: string
  threads: number
  meter: ResourceMeter
}

/** Separates a part of the recording inside the folder. Answers where its stems are. */
async function separatePart(
  folder: string,
  { startSeconds, durationSeconds, soundSeconds }: Window,
  { audioPath, threads, meter, signal }: Run,
) {
  mkdirSync(folder, { recursive: true })
  const inputPath = join(folder, 'mix.wav')
  const outputFolder = join(folder, 'out')
  const cut = { audioPath, outputPath: inputPath, startSeconds, seconds: durationSeconds }
  await cutWav({ ...cut, ...FORMAT, signal, step: 'separator input' })
  await runDemucs({ inputPath, outputFolder, threads, soundSeconds, meter, signal })
  return outputFolder
}

async function separateAtOnce(dir: string, window: Window, run: Run) {
  run.onProgress?.({ chunkIndex: 0, chunkCount: 1 })
  const folder = await separatePart(dir, window, run)
  const paths = DEMUCS_STEMS.map((stem) => [stem, join(folder, stemFileName(stem))] as const)
  const written = paths.filter(([, path]) => existsSync(path))
  if (written.length === 0) throw new Error(`demucs produced no stems in ${folder}`)
  return written
}

/** One chunk after the other, of which only the kept part of the vocals stays: the rest would fill the disk. */
async function separateVocals(
  dir: string,
  plan: readonly SeparationChunkPlan[],
  windowStart: number,
  run: Run,
) {
  const { signal, onProgress } = run
  const chunks = join(dir, 'chunks')
  const kept: string[] = []
  for (const { index, startSeconds, durationSeconds, keepStartSeconds, keepDurationSeconds } of plan) {
    signal?.throwIfAborted()
    onProgress?.({ chunkIndex: index, chunkCount: plan.length })
    const folder = join(chunks, `c${index}`)
    const part = { startSeconds: windowStart + startSeconds, durationSeconds, soundSeconds: durationSeconds }
    const audioPath = join(await separatePart(folder, part, run), stemFileName('vocals'))
    if (!existsSync(audioPath)) throw new Error(`demucs produced no vocal stem for chunk ${index}`)
    const outputPath = join(chunks, `kept-${index}.wav`)
    const cut = { audioPath, outputPath, startSeconds: keepStartSeconds, seconds: keepDurationSeconds }
    await cutWav({ ...cut, ...FORMAT, signal, step: 'chunk trim' })
    discardFolder(folder)
    kept.push(outputPath)
  }
  const joined = join(dir, 'out', stemFileName('vocals'))
  mkdirSync(dirname(joined))
  await concatWavs(kept, joined, signal, 'concat vocals')
  discardFolder(chunks)
  return [['vocals', joined]] as const
}

/** Takes a window of a recording apart into voice and instruments. The recording is only read. */
export async function separateStems(
  audioPath: string,
  options: SeparationOptions = {},
): Promise<StemSeparation> {
  const { threads, signal, onProgress } = options
  if (!existsSync(audioPath)) throw new Error(`Audio not found: ${audioPath}`)
  const { available, reason } = separatorAvailability()
  if (!available) throw new SeparatorUnavailableError(reason ?? 'Stem separator is unavailable')
  signal?.throwIfAborted()

  const startedAt = Date.now()
  return fillTempFolder('kpl-stems-', async (dir) => {
    const window = await findWindow(audioPath, options)
    const plan = planSeparationChunks(window.durationSeconds ?? SEPARATION_CHUNK_SECONDS)
    const isOne = plan.length === 1
    const meter = new ResourceMeter()
    // Each thread takes memory of its own.
    const run = {
      audioPath,
      threads: Math.min(separatorThreads(threads), isOne ? 2 : 1),
      meter,
      signal,
      onProgress,
    }
    const stems: ReadonlyMap<Stem, string> = new Map(
      isOne
        ? await separateAtOnce(dir, window, run)
        : await separateVocals(dir, plan, window.startSeconds, run),
    )
    return {
      dir,
      stems,
      vocalsPath: stems.get('vocals') ?? null,
      durationSeconds: window.soundSeconds,
      model: getSeparatorModelStatus().id,
      latencyMs: Date.now() - startedAt,
      ...meter.measured,
    }
  })
}

export const cleanupStems = (separation: StemSeparation | string) =>
  discardFolder(typeof separation === 'string' ? separation : separation.dir)

/** Writes a stem once more beside itself, as the speech models take it. */
export async function toTranscriptionWav(stemPath: string, signal?: AbortSignal) {
  const outputPath = join(dirname(stemPath), `${parse(stemPath).name}-16k.wav`)
  await cutWav({ audioPath: stemPath, outputPath, signal, step: 'stem → 16k' })
  return outputPath
}
