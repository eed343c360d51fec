/*
 * Joins voice memo records with what the index holds on them and yields one API object per record,
 * in the order given. What spans the whole library is read once, when the first object is asked
 * for; analyses, titles, transcripts and labels are read batch by batch, as the caller gets to
 * them. The index therefore has to stay open until the last object is taken.
 */
import type { ReadableIndex } from '../database/access.ts'
import { getAnalysesByIds } from '../database/analyses.ts'
import { getRecordingLabelsByIds } from '../database/labels.ts'
import { listModifiedAt } from '../database/progress.ts'
import { listTrashedSourceIds } from '../database/recordingState.ts'
import { listSnippets, type SnippetRow } from '../database/snippets.ts'
import { listTakes } from '../database/takes.ts'
import { getTitleSuggestionsByIds } from '../database/titles.ts'
import { getShownTranscriptsByIds } from '../database/transcripts.ts'
import type { ApiRecording } from '../shared/apiRecording.ts'
import { liveTakeCounts } from '../takes/families.ts'
import {
  snippetOriginFrom,
  snippetRangesFrom,
  takeOriginFrom,
  toApiRecording,
} from '../voice-memos/apiRecording.ts'
import { shownTitleFor } from '../voice-memos/shownTitle.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'

/** Enough to make few queries, and so few that their texts needn't all be held at once. */
const RECORDINGS_AT_ONCE = 400

/**
 * The records as the window gets them, made while they are taken. `listed` holds the originals that clips and takes can
 * link back to.
 */
export function* describeRecordings(
  index: ReadableIndex,
  records: readonly VoiceMemoRecord[],
  listed: ReadonlyMap<string, VoiceMemoRecord>,
): Generator<ApiRecording> {
  const archived = listTrashedSourceIds(index)
  const modifiedAt = listModifiedAt(index)
  const snippets = listSnippets(index)
  const snippetsOf = snippetsByParent(snippets.values())
  const takes = listTakes(index)
  const liveTakes = liveTakeCounts(index)
  // A take's original may be in another batch, or not among `records` at all, so the titles of
  // originals are fetched apart from those of the batches.
  const originalTitles = getTitleSuggestionsByIds(
    index,
    [...takes.values()].map(({ familySourceId }) => familySourceId),
  )

  // Undefined for a recording that is no take. A take whose original isn't in `listed` still gets
  // its origin, only with `shown` undefined.
  const takeOf = (sourceId: string, currentTitle: string | null) => {
    const take = takes.get(sourceId)
    const original = take && listed.get(take.familySourceId)
    const shown = original && { title: shownTitleFor(original, originalTitles.get(original.sourceId)) }
    return take && takeOriginFrom(take, shown, currentTitle)
  }

  // With 900 records the slices begin at 0, 400 and 800, and the last holds 100. With no records,
  // none of the queries inside runs.
  for (let at = 0; at < records.length; at += RECORDINGS_AT_ONCE) {
    const some = records.slice(at, at + RECORDINGS_AT_ONCE)
    const ids = some.map(({ sourceId }) => sourceId)
    const analyses = getAnalysesByIds(index, ids)
    const titles = getTitleSuggestionsByIds(index, ids)
    const transcripts = getShownTranscriptsByIds(index, ids)
    const labels = getRecordingLabelsByIds(index, ids)
    for (const record of some) {
      const { sourceId } = record
      const title = titles.get(sourceId)
      const snippet = snippets.get(sourceId)
      // For `familyTakesUsed`, a recording that is no take is looked up by its own id, as the
      // original of its family; a take is looked up by its original's id, so both get the same
      // count.
      yield toApiRecording(record, {
        analysis: analyses.get(sourceId),
        title,
        transcript: transcripts.get(sourceId),
        labels: labels.get(sourceId),
        deleted: archived.has(sourceId),
        modifiedAt: modifiedAt.get(sourceId),
        snippetOf: snippet && snippetOriginFrom(snippet, listed.get(snippet.parentSourceId)),
        snippets: snippetRangesFrom(snippetsOf.get(sourceId) ?? []),
        takeOf: takeOf(sourceId, title?.suggestedTitle ?? null),
        familyTakesUsed: liveTakes.get(takes.get(sourceId)?.familySourceId ?? sourceId),
      })
    }
  }
}

/** Each recording's clips in the order they sound in it. */
function snippetsByParent(snippets: Iterable<SnippetRow>) {
  const byParent = new Map<string, SnippetRow[]>()
  // One sort of a copy before the grouping leaves each group sorted: clips of one parent that
  // start at 30, 5 and 12 seconds are pushed as 5, 12, 30.
  for (const snippet of [...snippets].sort((a, b) => a.startSeconds - b.startSeconds)) {
    const others = byParent.get(snippet.parentSourceId)
    if (others) others.push(snippet)
    else byParent.set(snippet.parentSourceId, [snippet])
  }
  return byParent
}
