/*
 * Gathers what the index holds about each take into the shape that takes are compared in. The
 * lookups are made once up front and then joined by id, so a fact that isn't there becomes null. A
 * take whose words aren't trusted can still stay for its sound; with neither it drops out.
 */
import type { ReadableIndex } from '../database/access.ts'
import { getAnalysesByIds } from '../database/analyses.ts'
import { getAudioEmbeddingsByIds } from '../database/audioEmbeddings.ts'
import { getTitleSuggestionsByIds } from '../database/titleSuggestions.ts'
import { listReadyTranscriptsForGrouping } from '../database/transcripts.ts'
import { isTranscriptTrusted } from '../transcription/transcriptQuality.ts'
import type { GroupingCandidate } from './comparePair.ts'

/** The takes that have anything to be grouped by, in the given order. Misjudged words count, whatever their verdict. */
export function buildGroupingCandidates(
  index: ReadableIndex,
  sourceIds: readonly string[],
  recordedAt: ReadonlyMap<string, string | null> = new Map(),
  misjudged: ReadonlySet<string> = new Set(),
): GroupingCandidate[] {
  if (sourceIds.length === 0) return []
  // Not narrowed to the given ids, unlike the lookups after it; the join below picks out what was
  // asked for.
  const transcripts = listReadyTranscriptsForGrouping(index)
  const analyses = getAnalysesByIds(index, sourceIds)
  const titles = getTitleSuggestionsByIds(index, sourceIds)
  const embeddings = getAudioEmbeddingsByIds(index, sourceIds)
  return sourceIds
    .map((sourceId) => {
      const words = transcripts.get(sourceId)
      const isTrusted = isTranscriptTrusted(words?.speechKind ?? null) || misjudged.has(sourceId)
      // Decides over text and segments alike, so that doubted words can't come back in through
      // their lines.
      const trusted = isTrusted ? words : null
      const title = titles.get(sourceId)
      const embedding = embeddings.get(sourceId)
      return {
        sourceId,
        transcript: trusted?.text ?? null,
        contentStyle: analyses.get(sourceId)?.contentStyle ?? null,
        title: title?.suggestedTitle ?? title?.originalTitle ?? null,
        embedding: embedding?.status === 'ready' && embedding.vector.length > 0 ? embedding.vector : null,
        recordedAt: recordedAt.get(sourceId) ?? null,
        segments: trusted?.segments.map(({ text }) => text) ?? null,
      }
    })
    .filter(({ transcript, embedding }) => transcript?.trim() || embedding)
}
