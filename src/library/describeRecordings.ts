/*
 * Turns library records into the recordings that the window gets, by joining each with its rows in
 * the index. Both ways in feed the same generator: one reads whole tables once and then goes
 * through the library in batches, the other looks up rows by id for a single recording. The
 * generator reads analyses, titles, transcripts and labels for the batch it is given and asks the
 * lookups for the rest. Work happens only as results are taken, so the index must stay open until
 * the last one is.
 */
import type { ReadableIndex } from '../database/access.ts'
import { getAnalysesByIds } from '../database/analyses.ts'
import { getRecordingLabelsByIds } from '../database/labels.ts'
import { getModifiedAt, listModifiedAt } from '../database/progress.ts'
import { getRecordingState, listTrashedSourceIds } from '../database/recordingState.ts'
import { getSnippet, listSnippets, listSnippetsForParent, type SnippetRow } from '../database/snippets.ts'
import { getTake, listTakes, liveTakeCount, liveTakeCounts, type TakeRow } from '../database/takes.ts'
import { getTitleSuggestion, getTitleSuggestionsByIds } from '../database/titleSuggestions.ts'
import { getShownTranscriptsByIds } from '../database/transcripts.ts'
import type { ApiRecording } from '../shared/apiRecording.ts'
import type { TitleSuggestion } from '../shared/displayTitle.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { snippetOriginFrom, snippetRangesFrom, takeOriginFrom, toApiRecording } from './apiRecording.ts'
import { shownTitleFor } from './shownTitle.ts'

/** Enough to make few queries, and so few that their texts needn't all be held at once. */
const RECORDINGS_AT_ONCE = 400

/** What is known of a recording's surroundings: whole tables for a whole library, single rows for one recording. */
interface Surroundings {
  isArchived: (id: string) => boolean
  modifiedAt: (id: string) => string | null | undefined
  snippet: (id: string) => SnippetRow | null | undefined
  snippetsOf: (id: string) => readonly SnippetRow[]
  take: (id: string) => TakeRow | null | undefined
  originalTitle: (familyId: string) => TitleSuggestion
  /** Of the family that a recording belongs to. */
  liveTakes: (id: string) => number | undefined
}

/**
 * Runs once per listing, when its first record is taken. What is written after that doesn't show
 * in these lookups, even in later batches, whose transcripts and labels are read when their turn
 * comes.
 */
function surroundingsOfAll(index: ReadableIndex): Surroundings {
  const archived = listTrashedSourceIds(index)
  const modifiedAt = listModifiedAt(index)
  const snippets = listSnippets(index)
  const snippetsOf = snippetsByParent(snippets.values())
  const takes = listTakes(index)
  const liveTakes = liveTakeCounts(index)
  // The ids aren't made unique: a family with three takes is in here three times.
  const families = Array.from(takes.values(), ({ familySourceId }) => familySourceId)
  const originalTitles = getTitleSuggestionsByIds(index, families)
  return {
    isArchived: (id) => archived.has(id),
    modifiedAt: (id) => modifiedAt.get(id),
    snippet: (id) => snippets.get(id),
    snippetsOf: (id) => snippetsOf.get(id) ?? [],
    take: (id) => takes.get(id),
    originalTitle: (family) => originalTitles.get(family),
    // Counts are held under the family's first track. A take `t2` of `t1` looks up `t1`; a
    // recording that is no take looks up its own id and gets undefined if there is no count.
    liveTakes: (id) => liveTakes.get(takes.get(id)?.familySourceId ?? id),
  }
}

/**
 * Nothing is read until `describe` asks, and then by id.
 */
const surroundingsOfOne = (index: ReadableIndex): Surroundings => ({
  isArchived: (id) => getRecordingState(index, id) === 'trashed',
  modifiedAt: (id) => getModifiedAt(index, id),
  snippet: (id) => getSnippet(index, id),
  snippetsOf: (id) => listSnippetsForParent(index, id),
  take: (id) => getTake(index, id),
  originalTitle: (family) => getTitleSuggestion(index, family),
  liveTakes: (id) => liveTakeCount(index, id),
})

/** The originals that clips and takes can link back to, by id. */
type Originals = ReadonlyMap<string, VoiceMemoRecord>

function* describe(
  index: ReadableIndex,
  around: Surroundings,
  records: readonly VoiceMemoRecord[],
  originals: Originals,
): Generator<ApiRecording> {
  const takeOf = (sourceId: string, currentTitle: string | null) => {
    const take = around.take(sourceId)
    if (!take) return null
    const { familySourceId: family } = take
    // The first track may be missing from `originals`. Then `shown` stays undefined and the take's
    // origin is made without it.
    const original = originals.get(family)
    const shown = original && { title: shownTitleFor(original, around.originalTitle(family)) }
    return takeOriginFrom(take, shown, currentTitle)
  }

  // The four reads by id cover all records passed in before the first is yielded, so the caller
  // decides how many texts are held together.
  const ids = records.map(({ sourceId }) => sourceId)
  const analyses = getAnalysesByIds(index, ids)
  const titles = getTitleSuggestionsByIds(index, ids)
  const transcripts = getShownTranscriptsByIds(index, ids)
  const labels = getRecordingLabelsByIds(index, ids)
  for (const record of records) {
    const { sourceId } = record
    const title = titles.get(sourceId)
    const snippet = around.snippet(sourceId)
    yield toApiRecording(record, {
      analysis: analyses.get(sourceId),
      title,
      transcript: transcripts.get(sourceId),
      labels: labels.get(sourceId),
      deleted: around.isArchived(sourceId),
      modifiedAt: around.modifiedAt(sourceId),
      snippetOf: snippet && snippetOriginFrom(snippet, originals.get(snippet.parentSourceId)),
      snippets: snippetRangesFrom(around.snippetsOf(sourceId)),
      takeOf: takeOf(sourceId, title?.suggestedTitle ?? null),
      familyTakesUsed: around.liveTakes(sourceId),
    })
  }
}

/** The records as the window gets them, made while they are taken. */
export function* describeRecordings(
  index: ReadableIndex,
  records: readonly VoiceMemoRecord[],
  originals: Originals,
) {
  const around = surroundingsOfAll(index)
  // 1000 records make batches of 400, 400 and 200, as slice stops at the end of the array. The
  // same whole-table lookups serve all three.
  for (let at = 0; at < records.length; at += RECORDINGS_AT_ONCE) {
    yield* describe(index, around, records.slice(at, at + RECORDINGS_AT_ONCE), originals)
  }
}

/** The ids of the recordings that this one was cut from or is a take of. */
export const originalIdsOf = (index: ReadableIndex, sourceId: string) =>
  [getSnippet(index, sourceId)?.parentSourceId, getTake(index, sourceId)?.familySourceId].filter(
    (id) => id !== undefined,
  )

/** One record as the window gets it; only its own rows are read. */
export function describeRecording(index: ReadableIndex, record: VoiceMemoRecord, originals: Originals) {
  // Destructuring takes the first result and closes the generator; one record in gives one out.
  const [described] = describe(index, surroundingsOfOne(index), [record], originals)
  return described
}

/** Each recording's clips in the order they sound in it. */
function snippetsByParent(snippets: Iterable<SnippetRow>) {
  const byParent = new Map<string, SnippetRow[]>()
  // Sorting before grouping leaves each parent's clips in order. Clips of A at 30, B at 5 and A at
  // 12 seconds give A: 12, 30 and B: 5.
  for (const snippet of [...snippets].sort((a, b) => a.startSeconds - b.startSeconds)) {
    const others = byParent.get(snippet.parentSourceId)
    if (others) others.push(snippet)
    else byParent.set(snippet.parentSourceId, [snippet])
  }
  return byParent
}
