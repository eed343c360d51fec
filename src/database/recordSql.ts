/** Which column of a table holds which field of its record. */
type FieldColumns = Readonly<Record<string, string>>

export const selectList = (columns: FieldColumns) =>
  Object.entries(columns)
    .map(([field, column]) => `${column} AS ${field}`)
    .join(', ')

/** Takes the record as named parameters. */
export const insertSql = (table: string, columns: FieldColumns) => {
  const values = Object.keys(columns).map((field) => `@${field}`)
  return `INSERT INTO ${table} (${Object.values(columns).join(', ')}) VALUES (${values.join(', ')})`
}

/** For tables with one row per recording. Columns that aren't named keep what they hold. */
export const upsertSql = (table: string, columns: FieldColumns) => {
  const changes = Object.values(columns).map((column) => `${column} = excluded.${column}`)
  return `${insertSql(table, columns)} ON CONFLICT (source_id) DO UPDATE SET ${changes.join(', ')}`
}
