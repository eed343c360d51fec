import type { ReadableIndex, WritableIndex } from './access.ts'

const IDS_PER_STATEMENT = 400

type Id = string | number

function* statementsFor(index: ReadableIndex, sql: string, ids: Iterable<Id>) {
  const all = [...new Set(ids)]
  for (let at = 0; at < all.length; at += IDS_PER_STATEMENT) {
    const chunk = all.slice(at, at + IDS_PER_STATEMENT)
    const marks = chunk.map(() => '?').join(',')
    yield { statement: index.prepare<Id[]>(sql.replace('$ids', marks)), chunk }
  }
}

/** The rows of a query whose `IN ($ids)` names any number of ids; no ids, no query. */
export function selectByIds<Row>(index: ReadableIndex, sql: string, ids: Iterable<Id>): Row[] {
  const rows: Row[] = []
  for (const { statement, chunk } of statementsFor(index, sql, ids))
    rows.push(...(statement.all(...chunk) as Row[]))
  return rows
}

/**
 * What those ids have, by source id; ids without a row are absent. Rows become records chunk by chunk: the texts they're
 * read from, kept until all are there, would cost more than the reading.
 */
export function recordsByIds<Row extends { sourceId: string }, Rec>(
  index: ReadableIndex,
  sql: string,
  ids: Iterable<string>,
  recordOf: (row: Row) => Rec,
): Map<string, Rec> {
  const records = new Map<string, Rec>()
  for (const { statement, chunk } of statementsFor(index, sql, ids)) {
    for (const row of statement.all(...chunk) as Row[]) records.set(row.sourceId, recordOf(row))
  }
  return records
}

/** Runs an update or delete whose `IN ($ids)` names any number of ids, and answers how many rows it changed. */
export function changeByIds(index: WritableIndex, sql: string, ids: Iterable<Id>) {
  let changes = 0
  for (const { statement, chunk } of statementsFor(index, sql, ids))
    changes += statement.run(...chunk).changes
  return changes
}
