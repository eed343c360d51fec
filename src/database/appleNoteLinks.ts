import { addToList } from '../shared/addToList.ts'
import type { NoteLinkTargetKind } from '../shared/appleNote.ts'
import type { ReadableIndex, WritableIndex } from './access.ts'
import { NOT_SUPERSEDED_SQL } from './appleNotes.ts'
import { changeByIds, selectByIds } from './byIds.ts'
import { withTransaction } from './transaction.ts'

interface NoteLinkPair {
  noteId: string
  targetKind: NoteLinkTargetKind
  targetId: string
}

export interface AppleNoteLink extends NoteLinkPair {
  /** How well a suggestion matched, 0 to 1; null on the user's own links. */
  score: number | null
  /** A dismissed link is kept, unseen, so that the pair isn't suggested again. */
  origin: 'user' | 'auto' | 'dismissed'
}

/** The user's links always show; a suggestion does while its note is one that would be suggested today. */
const SHOWN_LINKS = `
  FROM apple_note_links AS link JOIN apple_notes USING (note_id)
  WHERE (link.origin = 'user' OR (
    link.origin = 'auto'
    AND COALESCE(lyric_override, lyric_verdict) IN ('lyrics', 'maybe')
    AND triage IS NOT 'trash'
    AND ${NOT_SUPERSEDED_SQL}
  ))`

const SELECT_SHOWN_LINKS = `
  SELECT note_id AS noteId, target_kind AS targetKind, target_id AS targetId, score, origin ${SHOWN_LINKS}`

/** Links the pair in the user's name, whatever was suggested or dismissed before. */
export function addAppleNoteLink(index: WritableIndex, { noteId, targetKind, targetId }: NoteLinkPair) {
  index
    .prepare(
      `INSERT INTO apple_note_links (note_id, target_kind, target_id, score, origin)
       VALUES (?, ?, ?, NULL, 'user')
       ON CONFLICT (note_id, target_kind, target_id) DO UPDATE SET score = NULL, origin = 'user'`,
    )
    .run(noteId, targetKind, targetId)
}

export function removeAppleNoteLink(index: WritableIndex, { noteId, targetKind, targetId }: NoteLinkPair) {
  index
    .prepare(
      `UPDATE apple_note_links SET origin = 'dismissed'
       WHERE note_id = ? AND target_kind = ? AND target_id = ?`,
    )
    .run(noteId, targetKind, targetId)
}

/** The user's links first, then the best match. */
export const listAppleNoteLinksForTarget = (
  index: ReadableIndex,
  targetKind: NoteLinkTargetKind,
  targetId: string,
) =>
  index
    .prepare<string[], AppleNoteLink>(
      `${SELECT_SHOWN_LINKS} AND target_kind = ? AND target_id = ?
       ORDER BY origin = 'user' DESC, score DESC, modified_at DESC`,
    )
    .all(targetKind, targetId)

/** The shown links of each note that has any, in the same order. */
export function listAppleNoteLinksByNote(index: ReadableIndex, noteIds: Iterable<string>) {
  const links = new Map<string, AppleNoteLink[]>()
  const rows = selectByIds<AppleNoteLink>(
    index,
    `${SELECT_SHOWN_LINKS} AND note_id IN ($ids) ORDER BY origin = 'user' DESC, score DESC, target_id`,
    noteIds,
  )
  for (const link of rows) addToList(links, link.noteId, link)
  return links
}

/** What the library search finds a recording by, beside its own words: the text of the notes linked to it. */
export function linkedAppleNoteTextByRecording(index: ReadableIndex) {
  const rows = index
    .prepare<[], { recordingId: string; text: string }>(
      `SELECT target_id AS recordingId,
         group_concat(COALESCE(title, '') || char(10) || body_text, char(10)) AS text
       ${SHOWN_LINKS} AND target_kind = 'recording' GROUP BY target_id`,
    )
    .all()
  return new Map(rows.map(({ recordingId, text }) => [recordingId, text]))
}

export interface NoteLinkScope {
  noteIds?: readonly string[]
  /** Counts only without `noteIds`. */
  recordingIds?: readonly string[]
}

/**
 * Puts fresh suggestions in place of the scope's old ones. A pair that the user linked or dismissed stays as they
 * left it.
 */
export function replaceAutoRecordingLinks(
  index: WritableIndex,
  { noteIds, recordingIds }: NoteLinkScope,
  links: { noteId: string; recordingId: string; score: number }[],
) {
  const remove = "DELETE FROM apple_note_links WHERE origin = 'auto' AND target_kind = 'recording'"
  const add = index.prepare(
    `INSERT INTO apple_note_links (note_id, target_kind, target_id, score, origin)
     VALUES (?, 'recording', ?, ?, 'auto') ON CONFLICT (note_id, target_kind, target_id) DO NOTHING`,
  )
  withTransaction(index, () => {
    if (noteIds) changeByIds(index, `${remove} AND note_id IN ($ids)`, noteIds)
    else if (recordingIds) changeByIds(index, `${remove} AND target_id IN ($ids)`, recordingIds)
    else index.prepare(remove).run()
    for (const { noteId, recordingId, score } of links) add.run(noteId, recordingId, score)
  })
}
