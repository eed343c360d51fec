import type { ReadableIndex, WritableIndex } from './access.ts'

interface ColumnInfo {
  name: string
  /** Place in the primary key, from 1; 0 outside it. */
  pk: number
}

/** A table's columns; none when there is no such table. */
export const columnsOf = (index: ReadableIndex, table: string) =>
  index.prepare<[string], ColumnInfo>('SELECT name, pk FROM pragma_table_info(?)').all(table)

/** Gives a table the columns it lacks, and answers their names. A table that doesn't exist stays away. */
export function addMissingColumns(index: WritableIndex, table: string, columns: Record<string, string>) {
  const present = new Set(columnsOf(index, table).map((column) => column.name))
  if (!present.size) return []
  const missing = Object.entries(columns).filter(([name]) => !present.has(name))
  for (const [name, definition] of missing)
    index.exec(`ALTER TABLE ${table} ADD COLUMN ${name} ${definition}`)
  return missing.map(([name]) => name)
}
