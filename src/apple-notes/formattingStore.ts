/*
 * Keeps the marks and the chords of notes as JSON in two tables of the same shape, with a row for
 * each note that has any. Both kinds share one reader and one writer, which are told the table
 * and, for reading, how to parse its column. Reading also works on an index without the table,
 * since only a write creates it. What a parser can't use comes back as null and is left out, so a
 * caller can't tell damaged formatting from none.
 */
import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import { columnsOf } from '../database/columns.ts'
import { jsonList, jsonObject } from '../database/json.ts'
import type { NoteChords, NoteMarks } from '../shared/appleNote.ts'
import { normalizeMarks } from '../shared/textMarks.ts'

/** A table of this folder's own, made when a working version first has something for it. */
interface FormattingTable {
  name: string
  column: string
}

/**
 * The names go into the SQL as text, because a table or a column can't be a bound parameter. Keep
 * them constants.
 */
const MARKS: FormattingTable = { name: 'apple_note_marks', column: 'marks' }
const CHORDS: FormattingTable = { name: 'apple_note_chords', column: 'chords' }

// What is damaged stands for no formatting: the words don't depend on it.

const marksOf = (lines: readonly unknown[]): NoteMarks | null =>
  lines.length ? lines.map((marks) => normalizeMarks(marks, Infinity) ?? null) : null

const marksFrom = (json: unknown) => marksOf(jsonList(json))

/**
 * A line that isn't a string becomes null instead of being dropped, so that those after it keep
 * their place: ["E", 5, "F"] is read as ["E", null, "F"].
 */
function chordsFrom(json: unknown): NoteChords | null {
  const { lines, marks } = jsonObject(json) ?? {}
  if (!Array.isArray(lines)) return null
  return {
    lines: lines.map((line: unknown) => (typeof line === 'string' ? line : null)),
    marks: Array.isArray(marks) ? marksOf(marks) : null,
  }
}

/** By the ids of the working versions that have any. */
function readAll<Value>(
  index: ReadableIndex,
  { name, column }: FormattingTable,
  read: (json: unknown) => Value | null,
  where = '',
  ...ids: string[]
) {
  // No columns means that the table isn't there yet, and a SELECT from it would fail.
  if (!columnsOf(index, name).length) return new Map<string, Value>()
  const rows = index
    .prepare<string[], { noteId: string; json: string }>(
      `SELECT note_id AS noteId, ${column} AS json FROM ${name} ${where}`,
    )
    .all(...ids)
  return new Map(
    rows.flatMap(({ noteId, json }) => {
      const value = read(json)
      return value ? [[noteId, value] as const] : []
    }),
  )
}

function write(
  index: WritableIndex,
  { name, column }: FormattingTable,
  noteId: string,
  value: NoteMarks | NoteChords | null,
) {
  index.exec(`CREATE TABLE IF NOT EXISTS ${name} (note_id TEXT PRIMARY KEY, ${column} TEXT NOT NULL)`)
  // Null removes the row. An empty list of marks is truthy and is stored as [], which reads back
  // as null.
  if (value) {
    index
      .prepare(`INSERT OR REPLACE INTO ${name} (note_id, ${column}) VALUES (?, ?)`)
      .run(noteId, JSON.stringify(value))
  } else index.prepare(`DELETE FROM ${name} WHERE note_id = ?`).run(noteId)
}

export const readAllNoteMarks = (index: ReadableIndex) => readAll(index, MARKS, marksFrom)
export const readAllNoteChords = (index: ReadableIndex) => readAll(index, CHORDS, chordsFrom)

export const readNoteMarks = (index: ReadableIndex, noteId: string) =>
  readAll(index, MARKS, marksFrom, 'WHERE note_id = ?', noteId).get(noteId) ?? null
export const readNoteChords = (index: ReadableIndex, noteId: string) =>
  readAll(index, CHORDS, chordsFrom, 'WHERE note_id = ?', noteId).get(noteId) ?? null

export const writeNoteMarks = (index: WritableIndex, noteId: string, marks: NoteMarks | null) =>
  write(index, MARKS, noteId, marks)
export const writeNoteChords = (index: WritableIndex, noteId: string, chords: NoteChords | null) =>
  write(index, CHORDS, noteId, chords)
