import { jsonList } from '../database/json.ts'
import type { WithIndex } from '../database/withIndex.ts'
import type { Library } from '../library/library.ts'
import { CONTENT_STYLES } from '../shared/contentStyles.ts'
import { isRecord } from '../shared/isRecord.ts'
import {
  AUDIO_COMPONENTS,
  type TelemetryLibrarySnapshot,
  WORD_COUNT_BUCKETS,
  wordCountBucket,
} from '../shared/usageReports.ts'

/** What the counts are taken from. */
export interface CountedLibrary {
  library: Pick<Library, 'list'>
  withIndex: WithIndex
}

/** How often each key occurs, in their order and with those that don't. What is no key isn't counted. */
function tally<Key extends string>(keys: readonly Key[], found: Iterable<unknown>) {
  const counts = new Map<unknown, number>(keys.map((key) => [key, 0]))
  for (const value of found) {
    const count = counts.get(value)
    if (count !== undefined) counts.set(value, count + 1)
  }
  return Object.fromEntries(counts) as Record<Key, number>
}

const idsIn = (components: unknown) => jsonList(components).map((part) => isRecord(part) && part.id)

/** The last bucket has no end, so no word after its first one matters. */
const MOST_WORDS = 201

const countWords = (text: string) => text.trim().split(/\s+/, MOST_WORDS).filter(Boolean).length

/** The library in numbers, from which nobody can tell what is in it. */
export async function computeLibrarySnapshot({
  library,
  withIndex,
}: CountedLibrary): Promise<TelemetryLibrarySnapshot> {
  const { records } = await library.list()
  const seconds = records.reduce((sum, { durationSeconds }) => sum + (durationSeconds ?? 0), 0)
  return withIndex((index) => {
    const column = (sql: string) => index.prepare(`SELECT ${sql}`).pluck().all()
    const count = (rows: string) => Number(column(`COUNT(*) FROM ${rows}`)[0])
    const styles = column("content_style FROM analysis WHERE status = 'ready'")
    // All of the evidence is a hundred times as long.
    const components = column(
      `json_extract(evidence_json, '$.components') FROM analysis
       WHERE status = 'ready' AND json_valid(evidence_json)`,
    )
    const texts = column("text FROM transcripts WHERE status = 'ready'")
    const titles = "title_suggestions WHERE status = 'ready'"
    return {
      recordingCount: records.length,
      analyzedCount: styles.length,
      transcribedCount: texts.length,
      titledCount: count(titles),
      trashedCount: count("recording_state WHERE state = 'trashed'"),
      songGroupCount: count("song_groups WHERE status IN ('suggested', 'confirmed')"),
      totalDurationSeconds: Math.round(seconds),
      contentStyleCounts: tally(CONTENT_STYLES, styles),
      componentCounts: tally(AUDIO_COMPONENTS, components.flatMap(idsIn)),
      wordCountBuckets: tally(
        WORD_COUNT_BUCKETS,
        texts.map((text) => wordCountBucket(countWords(String(text)))),
      ),
      titlesAccepted: count(`${titles} AND user_edited = 0`),
      titlesEdited: count(`${titles} AND user_edited = 1`),
    }
  })
}
