/*
 * Decides whether a recording's voice is worth separating, and turns a separation into a voice
 * file for the speech models. `prepareVocalTrack` separates, then `readyVocals` writes the 16k
 * file, has the stems identified and hands the folder over to the caller through `cleanup`. Until
 * that handover the folder is removed here whenever no track comes of it. Failures end as a log
 * line and null, so that a recording can still be heard whole.
 */
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { isAbortError } from '../runtime/runControl.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { identifyStems, type StemIdentification, saveStemIdentifications } from './identify.ts'
import type { MeasuredResources } from './resourceMeter.ts'
import {
  cleanupStems,
  type SeparationOptions,
  SeparatorUnavailableError,
  type StemSeparation,
  separateStems,
  toTranscriptionWav,
} from './separate.ts'

/** Where a voice may lie under instruments. One alone is the clearest sound there is of it. */
export const SEPARATION_STYLES = ['Mixed', 'Guitar', 'Instrumental']

/** Whether a recording's words would be heard better without what plays along. */
export function shouldSeparateVocals({
  contentStyle = null,
  backgroundVoice = false,
}: {
  contentStyle?: string | null | undefined
  backgroundVoice?: boolean | undefined
}) {
  if (contentStyle === null || !SEPARATION_STYLES.includes(contentStyle)) {
    return { eligible: false, reason: `contentStyle ${contentStyle ?? 'unknown'}` }
  }
  const hasVoice = contentStyle === 'Mixed' || backgroundVoice
  return { eligible: hasVoice, reason: hasVoice ? contentStyle : `${contentStyle} with no background voice` }
}

export interface VocalTrackOptions extends Omit<SeparationOptions, 'threads'> {
  audioPath: string
  sourceId: string
  /** Off, nobody listens to what the stems hold. */
  identify?: boolean
}

/** A recording's voice by itself, for the speech models. */
export interface VocalTrack extends MeasuredResources {
  /**
   * Lies inside the separation's folder, so it can be read only until `cleanup` is called.
   */
  vocalsPath: string
  separatorModel: string
  /**
   * The time of the separation alone, without the 16k file and the identification that follow it.
   */
  latencyMs: number
  /**
   * Empty when `identify` is off or nothing was recognised.
   */
  identifications: StemIdentification[]
  cleanup: () => void
}

async function identifyAndSave(
  separation: StemSeparation,
  { sourceId, signal }: VocalTrackOptions,
  withIndex: WithIndex,
) {
  // Stands outside the `try`: a failure to identify gives up the whole track, while a failure to
  // save costs only the stored rows.
  const identifications = await identifyStems({ ...separation, signal })
  try {
    if (identifications.length > 0) {
      withIndex((index) => saveStemIdentifications(index, sourceId, separation.model, identifications))
    }
  } catch (error) {
    logger.warn('stems.save_failed', { sourceId, error: errorMessage(error) })
  }
  return identifications
}

async function readyVocals(
  separation: StemSeparation,
  options: VocalTrackOptions,
  withIndex: WithIndex,
): Promise<VocalTrack | null> {
  const { sourceId, signal, identify = true } = options
  const { vocalsPath, model, latencyMs, stems, peakRssBytes, meanCpuPercent } = separation
  if (vocalsPath === null) {
    logger.warn('stems.no_vocal_stem', { sourceId })
    // Null is returned here, not thrown, so the caller's `catch` never runs and the folder has to
    // go now.
    cleanupStems(separation)
    return null
  }
  // The properties are worked out in this order, so nothing is identified or saved when the 16k
  // file can't be written.
  const track: VocalTrack = {
    vocalsPath: await toTranscriptionWav(vocalsPath, signal),
    separatorModel: model,
    latencyMs,
    identifications: identify ? await identifyAndSave(separation, options, withIndex) : [],
    ...(peakRssBytes !== undefined && { peakRssBytes }),
    ...(meanCpuPercent !== undefined && { meanCpuPercent }),
    cleanup: () => cleanupStems(separation),
  }
  logger.info('stems.separated', {
    sourceId,
    model,
    latencyMs,
    stems: stems.size,
    peakRssBytes: peakRssBytes ?? null,
    meanCpuPercent: meanCpuPercent ?? null,
  })
  return track
}

/** Null when there is no voice to be had: the recording is heard as it is then. Only an abort makes it throw. */
export async function prepareVocalTrack(
  options: VocalTrackOptions,
  withIndex: WithIndex = libraryIndex,
): Promise<VocalTrack | null> {
  const { audioPath, sourceId, signal } = options
  let separation: StemSeparation | undefined
  try {
    separation = await separateStems(audioPath, options)
    return await readyVocals(separation, options, withIndex)
  } catch (error) {
    // Comes before the rethrow, so an abort leaves no folder either. If `separateStems` itself
    // threw, there is no separation to remove.
    if (separation) cleanupStems(separation)
    // Both are asked: a step that is cut off may fail with an error of another kind, which the
    // signal still tells apart from a real failure.
    if (signal?.aborted || isAbortError(error)) throw error
    if (error instanceof SeparatorUnavailableError) {
      logger.info('stems.unavailable', { reason: error.message })
    } else {
      logger.warn('stems.separation_failed', { sourceId, error: errorMessage(error) })
    }
    return null
  }
}
