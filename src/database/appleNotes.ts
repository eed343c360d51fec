import type { LyricModelVerdict, LyricOverride, LyricVerdict, NoteTriage } from '../shared/appleNote.ts'
import type { ReadableIndex, WritableIndex } from './access.ts'
import { changeByIds, selectByIds } from './byIds.ts'
import { EFFECTIVE_LYRIC_VERDICT_SQL, type LyricVerdicts } from './lyricVerdict.ts'
import { withTransaction } from './transaction.ts'

/** Begins the ids of working versions, which Apple Notes never gives. */
export const WORKING_VERSION_ID_PREFIX = 'pellucrane:'

/** A note as Apple Notes has it. */
interface MirroredNote {
  noteId: string
  title: string | null
  /** The title is its first line. */
  bodyText: string
  /** "<account> / <folder>" */
  folder: string
  createdAt: string | null
  modifiedAt: string | null
  syncedAt: string
}

/** A note as Apple Notes has it, with what the app and its user made of it. */
export interface AppleNoteRow extends MirroredNote, LyricVerdicts {
  lyricScore: number | null
  triage: NoteTriage | null
  /** Tells whether the text has changed since the model judged it. */
  lyricModelHash: string | null
  /** Set on a working version, the app's own editable copy: the note it was made from. */
  derivedFromNoteId: string | null
  /** The last title that the app gave a working version. */
  machineTitle: string | null
  titleUserEdited: boolean
}

const SELECT_NOTES = `
  SELECT note_id AS noteId, title, body_text AS bodyText, folder, created_at AS createdAt,
    modified_at AS modifiedAt, synced_at AS syncedAt, lyric_verdict AS lyricVerdict, lyric_score AS lyricScore,
    lyric_override AS lyricOverride, triage, lyric_model_verdict AS lyricModelVerdict,
    lyric_model_hash AS lyricModelHash, derived_from_note_id AS derivedFromNoteId,
    machine_title AS machineTitle, title_user_edited AS titleUserEdited
  FROM apple_notes`

/** True in a query over `apple_notes` while no working version stands in for the note. */
export const NOT_SUPERSEDED_SQL = `NOT EXISTS (
  SELECT 1 FROM apple_notes AS version
  WHERE version.derived_from_note_id = apple_notes.note_id AND version.triage IS NOT 'trash'
)`

type StoredNote = Omit<AppleNoteRow, 'titleUserEdited'> & { titleUserEdited: number }

const noteOf = (row: StoredNote): AppleNoteRow => ({ ...row, titleUserEdited: row.titleUserEdited === 1 })

const selectNotes = (index: ReadableIndex, rest: string, ...values: string[]) =>
  index
    .prepare<string[], StoredNote>(`${SELECT_NOTES} ${rest}`)
    .all(...values)
    .map(noteOf)

/** Writes what Notes says and what the detector makes of it; the user's and the model's word on the note stay. */
export function upsertAppleNote(
  index: WritableIndex,
  note: MirroredNote & { lyricVerdict?: LyricVerdict | null; lyricScore?: number | null },
) {
  // Replacing the whole row would take the note's links and the user's verdict with it.
  index
    .prepare(
      `INSERT INTO apple_notes
         (note_id, title, body_text, folder, created_at, modified_at, synced_at, lyric_verdict, lyric_score)
       VALUES
         (@noteId, @title, @bodyText, @folder, @createdAt, @modifiedAt, @syncedAt, @lyricVerdict, @lyricScore)
       ON CONFLICT (note_id) DO UPDATE SET
         title = excluded.title, body_text = excluded.body_text, folder = excluded.folder,
         created_at = excluded.created_at, modified_at = excluded.modified_at, synced_at = excluded.synced_at,
         lyric_verdict = excluded.lyric_verdict, lyric_score = excluded.lyric_score`,
    )
    .run({ lyricVerdict: null, lyricScore: null, ...note })
}

export const getAppleNote = (index: ReadableIndex, noteId: string) =>
  selectNotes(index, 'WHERE note_id = ?', noteId)[0] ?? null

export interface AppleNoteFilter {
  excludeTrashed?: boolean
  /** Lists a note that has a live working version only as that version. */
  hideSuperseded?: boolean
  folder?: string
  search?: string
  /** Only notes that are, or may be, lyrics. */
  lyrics?: boolean
}

/** The latest modified first. */
export function listAppleNotes(index: ReadableIndex, filter: AppleNoteFilter = {}) {
  const conditions = ['TRUE']
  const values: string[] = []
  if (filter.excludeTrashed) conditions.push("triage IS NOT 'trash'")
  if (filter.hideSuperseded) conditions.push(NOT_SUPERSEDED_SQL)
  if (filter.lyrics) conditions.push(`${EFFECTIVE_LYRIC_VERDICT_SQL} IN ('lyrics', 'maybe')`)
  if (filter.folder !== undefined) {
    conditions.push('folder = ?')
    values.push(filter.folder)
  }
  const search = filter.search?.trim().toLowerCase()
  if (search) {
    conditions.push('(instr(unicode_lower(title), ?) OR instr(unicode_lower(body_text), ?))')
    values.push(search, search)
  }
  return selectNotes(index, `WHERE ${conditions.join(' AND ')} ORDER BY modified_at DESC, title`, ...values)
}

export const hasLyricNotes = (index: ReadableIndex) =>
  index
    .prepare<[], number>(
      `SELECT EXISTS (SELECT 1 FROM apple_notes WHERE ${EFFECTIVE_LYRIC_VERDICT_SQL} IN ('lyrics', 'maybe'))`,
    )
    .pluck()
    .get() === 1

export function listAppleNotesByIds(index: ReadableIndex, noteIds: Iterable<string>) {
  const rows = selectByIds<StoredNote>(index, `${SELECT_NOTES} WHERE note_id IN ($ids)`, noteIds)
  return new Map(rows.map((row) => [row.noteId, noteOf(row)]))
}

/**
 * What a sync goes by: where each note lies, and when it was last modified. Notes doesn't have the working versions, which
 * must never be taken for deleted notes, so they are left out, by either sign.
 */
export function getAppleNoteSyncState(index: ReadableIndex) {
  const rows = index
    .prepare<[], Pick<AppleNoteRow, 'noteId' | 'folder' | 'modifiedAt'>>(
      `SELECT note_id AS noteId, folder, modified_at AS modifiedAt FROM apple_notes
       WHERE derived_from_note_id IS NULL AND note_id NOT LIKE '${WORKING_VERSION_ID_PREFIX}%'`,
    )
    .all()
  return new Map(rows.map(({ noteId, ...state }) => [noteId, state]))
}

/** Deletes notes with all their links, and answers how many there were. */
export const deleteAppleNotes = (index: WritableIndex, noteIds: Iterable<string>) =>
  withTransaction(index, () => changeByIds(index, 'DELETE FROM apple_notes WHERE note_id IN ($ids)', noteIds))

/** Null hands the note back to the detector and the model. False when there is no such note. */
export const setAppleNoteLyricOverride = (
  index: WritableIndex,
  noteId: string,
  override: LyricOverride | null,
) =>
  index.prepare('UPDATE apple_notes SET lyric_override = ? WHERE note_id = ?').run(override, noteId).changes >
  0

export function setAppleNoteLyricModelVerdict(
  index: WritableIndex,
  noteId: string,
  verdict: LyricModelVerdict,
  hash: string,
) {
  index
    .prepare('UPDATE apple_notes SET lyric_model_verdict = ?, lyric_model_hash = ? WHERE note_id = ?')
    .run(verdict, hash, noteId)
}

/** The notes only the model can settle, those it has judged before included. */
export const listAppleNotesForLyricJudge = (index: ReadableIndex) =>
  selectNotes(index, "WHERE lyric_verdict = 'maybe' AND lyric_override IS NULL ORDER BY modified_at DESC")

/** The user's latest verdicts, which the model is shown as examples. */
export const listAppleNoteLyricOverrides = (index: ReadableIndex) =>
  index
    .prepare<[], { noteId: string; bodyText: string; verdict: LyricOverride }>(
      `SELECT note_id AS noteId, body_text AS bodyText, lyric_override AS verdict FROM apple_notes
       WHERE lyric_override IS NOT NULL ORDER BY modified_at DESC LIMIT 200`,
    )
    .all()

/** False when there is no such note. */
export const setAppleNoteTriage = (index: WritableIndex, noteId: string, triage: NoteTriage | null) =>
  index.prepare('UPDATE apple_notes SET triage = ? WHERE note_id = ?').run(triage, noteId).changes > 0
