import type { ReadableIndex } from '../database/access.ts'
import { getAnalysis } from '../database/analyses.ts'
import { parseComponents } from '../database/components.ts'
import { jsonObject } from '../database/json.ts'
import { CONTENT_STYLES, type ContentStyle } from '../shared/contentStyles.ts'
import { heardPhrase } from './heardPhrase.ts'

/** What a take sounds like, which tells how to hear its words and what to make of them. */
export interface AcousticHints {
  backgroundVoice: boolean
  contentStyle: ContentStyle | null
  /** By `heardPhrase`. */
  heard: string | null
}

export function readAcousticHints(index: ReadableIndex, sourceId: string): AcousticHints {
  const analysis = getAnalysis(index, sourceId)
  if (analysis?.status !== 'ready') return { backgroundVoice: false, contentStyle: null, heard: null }
  const { contentStyle, evidenceJson } = analysis
  return {
    backgroundVoice: Boolean(jsonObject(evidenceJson)?.backgroundVoice),
    contentStyle: CONTENT_STYLES.find((style) => style === contentStyle) ?? null,
    heard: heardPhrase(parseComponents(evidenceJson)),
  }
}
