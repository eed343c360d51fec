import type { ReadableIndex } from './access.ts'
import { selectByIds } from './byIds.ts'

const idSet = (index: ReadableIndex, sql: string, ...values: string[]) =>
  new Set(
    index
      .prepare<string[], string>(sql)
      .pluck()
      .all(...values),
  )

/** Recordings analysed by this version; what an older one made counts as not analysed. */
export const listAnalyzedSourceIds = (index: ReadableIndex, analyzerVersion: string) =>
  idSet(
    index,
    "SELECT source_id FROM analysis WHERE status = 'ready' AND analyzer_version = ?",
    analyzerVersion,
  )

const HAS_TITLE = "(status = 'ready' AND suggested_title IS NOT NULL)"

export const listTitledSourceIds = (index: ReadableIndex) =>
  idSet(index, `SELECT source_id FROM title_suggestions WHERE ${HAS_TITLE}`)

const SETTLED = `SELECT source_id FROM title_suggestions WHERE (${HAS_TITLE} OR status = 'skipped_semantic')`

/** Recordings that need no further try: they have a title, or came with one worth keeping. */
export const listSettledTitleSourceIds = (index: ReadableIndex) => idSet(index, SETTLED)

/** Which of these recordings were worked on to the end, wherever they were made. */
export const processingCompleted = (index: ReadableIndex, sourceIds: Iterable<string>) =>
  new Set(
    selectByIds<{ id: string }>(
      index,
      `SELECT source_id AS id FROM (${SETTLED})
        WHERE source_id IN ($ids) AND source_id NOT IN (SELECT source_id FROM analysis WHERE status = 'failed')`,
      sourceIds,
    ).map(({ id }) => id),
  )

/**
 * Which of these recordings were listened to for their words. One that was renamed before that still needs it. One whose
 * words the user cleared doesn't: its title tells that there were some.
 */
export function withWords(index: ReadableIndex, sourceIds: ReadonlySet<string>) {
  const heard = idSet(
    index,
    `SELECT source_id FROM transcripts
     UNION SELECT source_id FROM title_suggestions WHERE transcript IS NOT NULL`,
  )
  return new Set([...sourceIds].filter((id) => heard.has(id)))
}

// The next two are asked before every recording. The rows hold whole texts, so the ids alone decide wherever they can.

/** Recordings that went through the whole work once, well or badly. Only the user has them tried again. */
export const listAttemptedSourceIds = (index: ReadableIndex) =>
  idSet(
    index,
    // One that the user named, and that was listened to but never written down, was cut off in between.
    `SELECT source_id FROM analysis
      WHERE source_id IN (SELECT source_id FROM title_suggestions)
        AND (source_id IN (SELECT source_id FROM transcripts) OR NOT EXISTS (
          SELECT 1 FROM analysis AS heard JOIN title_suggestions USING (source_id)
          WHERE source_id = analysis.source_id AND heard.status = 'ready' AND user_edited = 1
            AND transcript IS NULL))`,
  )

/** Recordings that lack only a title, which has to wait while there is no title model. */
export const listAwaitingTitleSourceIds = (index: ReadableIndex) =>
  idSet(
    index,
    `SELECT source_id FROM analysis
      WHERE (source_id NOT IN (SELECT source_id FROM title_suggestions)
          OR source_id IN (SELECT source_id FROM title_suggestions WHERE status = 'failed'))
        AND EXISTS (SELECT 1 FROM transcripts WHERE source_id = analysis.source_id AND status = 'ready')`,
  )

export interface Failure {
  sourceId: string
  error: string
  failedAt: string
}

/** What went wrong with recordings, the longest ago first. */
export const listFailures = (index: ReadableIndex) =>
  index
    .prepare<[], Failure>(
      `SELECT source_id AS sourceId, group_concat(coalesce(error, ''), ' ') AS error, MAX(at) AS failedAt FROM (
         SELECT source_id, error, analyzed_at AS at FROM analysis WHERE status = 'failed'
         UNION ALL SELECT source_id, error, transcribed_at FROM transcripts WHERE status = 'failed'
         UNION ALL SELECT source_id, error, suggested_at FROM title_suggestions WHERE status = 'failed'
       ) GROUP BY source_id ORDER BY failedAt, sourceId`,
    )
    .all()

const PROCESSED = `
  SELECT source_id FROM analysis JOIN title_suggestions USING (source_id)
  WHERE analysis.status = 'ready' AND source_id NOT LIKE 'phone:%' AND (
    (title_suggestions.status = 'ready' AND suggested_title IS NOT NULL)
    OR title_suggestions.status = 'skipped_semantic')`

/** This Mac's recordings that are done: what the phone records is for the phone to tell of. */
export const listProcessedSourceIds = (index: ReadableIndex) => idSet(index, PROCESSED)

export const isProcessed = (index: ReadableIndex, sourceId: string) =>
  index.prepare<[string]>(`${PROCESSED} AND source_id = ?`).get(sourceId) !== undefined

const CHANGES = `(
  SELECT source_id, updated_at AS at FROM recordings
  UNION ALL SELECT source_id, updated_at FROM recording_labels
  UNION ALL SELECT source_id, updated_at FROM recording_state
  UNION ALL SELECT source_id, suggested_at FROM title_suggestions
  UNION ALL SELECT source_id, transcribed_at FROM transcripts
)`

/** When each recording last changed on this Mac. */
export const listModifiedAt = (index: ReadableIndex) =>
  new Map(
    index
      .prepare<[], [string, string]>(`SELECT source_id, MAX(at) FROM ${CHANGES} GROUP BY source_id`)
      .raw()
      .all(),
  )

export const getModifiedAt = (index: ReadableIndex, sourceId: string) =>
  index
    .prepare<[string], string | null>(`SELECT MAX(at) FROM ${CHANGES} WHERE source_id = ?`)
    .pluck()
    .get(sourceId) ?? null
