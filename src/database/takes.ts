import type { ReadableIndex, WritableIndex } from './access.ts'
import { withTransaction } from './transaction.ts'

/**
 * A take's place in its family: an original recording, which is Take 1 and has no row, and the takes recorded of it.
 * Rows outlive their audio, so a number is never given twice.
 */
export interface TakeRow {
  sourceId: string
  familySourceId: string
  /** The original, or another take of the family. */
  recordedFromSourceId: string
  takeNumber: number
  /** The original's title that the take's name was made from. */
  familyTitle: string | null
  recordedAt: string
  /** The name the family last gave the take. While the take still bears it, it follows the original's title. */
  familyName: string | null
}

const SELECT_TAKES = `
  SELECT source_id AS sourceId, family_source_id AS familySourceId,
    recorded_from_source_id AS recordedFromSourceId, take_number AS takeNumber, family_title AS familyTitle,
    recorded_at AS recordedAt, family_name AS familyName
  FROM takes`

export const getTake = (index: ReadableIndex, sourceId: string) =>
  index.prepare<[string], TakeRow>(`${SELECT_TAKES} WHERE source_id = ?`).get(sourceId) ?? null

export const listTakes = (index: ReadableIndex) =>
  new Map(
    index
      .prepare<[], TakeRow>(SELECT_TAKES)
      .all()
      .map((row) => [row.sourceId, row]),
  )

/** There are no takes of takes: what is recorded from a take joins its family. */
export const takeFamilyOf = (index: ReadableIndex, sourceId: string) =>
  getTake(index, sourceId)?.familySourceId ?? sourceId

/** The number that a take recorded from here would get now; nothing is reserved. */
export function nextTakeNumber(index: ReadableIndex, recordedFromSourceId: string) {
  const highest = index
    .prepare<[string], number | null>('SELECT MAX(take_number) FROM takes WHERE family_source_id = ?')
    .pluck()
    .get(takeFamilyOf(index, recordedFromSourceId))
  return Math.max(1, highest ?? 1) + 1
}

interface NewTake extends Pick<TakeRow, 'sourceId' | 'recordedFromSourceId' | 'recordedAt'> {
  familyTitle?: string | null
  /** Its number from before an older index was restored. */
  numberBefore?: number | null
}

/** Gives a take its family and number for good; one that has them keeps them. */
export function registerTake(index: WritableIndex, take: NewTake): TakeRow {
  return withTransaction(index, () => {
    const registered = getTake(index, take.sourceId)
    if (registered) return registered
    const recordedFrom = getTake(index, take.recordedFromSourceId)
    const row: TakeRow = {
      sourceId: take.sourceId,
      familySourceId: recordedFrom?.familySourceId ?? take.recordedFromSourceId,
      recordedFromSourceId: take.recordedFromSourceId,
      takeNumber: Math.max(nextTakeNumber(index, take.recordedFromSourceId), take.numberBefore ?? 0),
      familyTitle: take.familyTitle ?? recordedFrom?.familyTitle ?? null,
      recordedAt: take.recordedAt,
      familyName: null,
    }
    index
      .prepare(
        `INSERT INTO takes (source_id, family_source_id, recorded_from_source_id, take_number, family_title,
           recorded_at, family_name)
         VALUES (@sourceId, @familySourceId, @recordedFromSourceId, @takeNumber, @familyTitle,
           @recordedAt, @familyName)`,
      )
      .run(row)
    return row
  })
}

/** Remembers the name a family gave its take, and the original's title it came from. */
export function setTakeFamilyName(
  index: WritableIndex,
  sourceId: string,
  familyName: string | null,
  familyTitle: string | null,
) {
  index
    .prepare('UPDATE takes SET family_name = ?, family_title = ? WHERE source_id = ?')
    .run(familyName, familyTitle, sourceId)
}

/** Archived and deleted takes make room for others. */
const COUNT_LIVE_TAKES = `
  SELECT family_source_id, COUNT(*) FROM takes
  WHERE NOT EXISTS (SELECT 1 FROM recording_state WHERE recording_state.source_id = takes.source_id)`

/** How many takes the families with any have, the first track counting as one. */
export const liveTakeCounts = (index: ReadableIndex) =>
  new Map(
    index
      .prepare<[], [string, number]>(`${COUNT_LIVE_TAKES} GROUP BY family_source_id`)
      .raw()
      .all()
      .map(([family, recorded]) => [family, recorded + 1]),
  )

/** How many takes the family of a recording has, the first track counting as one. */
export function liveTakeCount(index: ReadableIndex, sourceId: string) {
  const [, recorded = 0] =
    index
      .prepare<[string], [string, number]>(`${COUNT_LIVE_TAKES} AND family_source_id = ?`)
      .raw()
      .get(takeFamilyOf(index, sourceId)) ?? []
  return recorded + 1
}
