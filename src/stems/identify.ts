/*
 * Runs the sound classifier over the stems of a separation one after another and reduces each
 * answer to a style and its strongest sounds, which can then be put into one line or saved to the
 * index. A stem that fails is logged and left out, but a cancelled signal ends the whole run with
 * an error instead of a shorter list.
 */
import type { AcousticComponent } from '../analysis/judgeContentStyle.ts'
import { classifyAudioFile } from '../analysis/runSoundClassify.ts'
import type { WritableIndex } from '../database/access.ts'
import { upsertStemAnalysis } from '../database/stemAnalysis.ts'
import { logger } from '../diagnostics/logger.ts'
import type { ContentStyle } from '../shared/contentStyles.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { Stem } from './demucs.ts'
import type { StemSeparation } from './separate.ts'

/** What a stem holds, whatever the separator calls it. */
export interface StemIdentification {
  stem: Stem
  contentStyle: ContentStyle
  confidence: number
  /** The strongest first. */
  components: Pick<AcousticComponent, 'label' | 'confidence'>[]
  analyzerVersion: string
}

/** Listens to each stem. One that can't be heard is left out. */
export async function identifyStems({
  stems,
  durationSeconds,
  skip = [],
  signal,
}: Pick<StemSeparation, 'stems' | 'durationSeconds'> & {
  skip?: readonly Stem[]
  signal?: AbortSignal | undefined
}) {
  const identified: StemIdentification[] = []
  for (const [stem, audioPath] of stems) {
    if (skip.includes(stem)) continue
    signal?.throwIfAborted()
    try {
      const heard = await classifyAudioFile({ audioPath, durationSeconds, signal })
      const { contentStyle, confidence, analyzerVersion, evidence } = heard
      const components = evidence.components.map(({ label, confidence }) => ({ label, confidence }))
      identified.push({ stem, contentStyle, confidence, components, analyzerVersion })
    } catch (error) {
      // A cancelled classification lands here too. Without this check, a cancel during the last
      // stem would be logged as a failure and the list returned as if the run were complete.
      signal?.throwIfAborted()
      logger.warn('stems.identify_failed', { stem, error: errorMessage(error) })
    }
  }
  return identified
}

/** The strongest sound of each stem, in one line. */
export const describeStems = (identifications: readonly StemIdentification[]) =>
  [...new Set(identifications.flatMap(({ components }) => components[0]?.label ?? []))].join(' + ')

export function saveStemIdentifications(
  index: WritableIndex,
  sourceId: string,
  separatorModel: string,
  identifications: readonly StemIdentification[],
) {
  // The components are taken out because they are stored as JSON text. The other fields are passed
  // on as they are, so one added to StemIdentification reaches upsertStemAnalysis too.
  for (const { components, ...identification } of identifications) {
    const componentsJson = JSON.stringify(components)
    upsertStemAnalysis(index, { ...identification, sourceId, componentsJson, separatorModel })
  }
}
