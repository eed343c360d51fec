/*
 * Turns index rows of notes into the objects that the API answers with. Both exported functions
 * first read in bulk what their rows need, then look up each row's share by note id and hand it to
 * one builder, which needs no index itself. The full list carries formatting and the links that
 * weren't dismissed; the view from a recording passes one link per note and no formatting.
 */
import { readAllNoteChords, readAllNoteMarks } from '../apple-notes/formattingStore.ts'
import type { NoteFormatting } from '../apple-notes/noteFormatting.ts'
import type { ReadableIndex } from '../database/access.ts'
import {
  type AppleNoteLink,
  listAppleNoteLinksByNote,
  listAppleNoteLinksForTarget,
} from '../database/appleNoteLinks.ts'
import { type AppleNoteRow, listAppleNotesByIds } from '../database/appleNotes.ts'
import { effectiveLyricVerdict } from '../database/lyricVerdict.ts'
import type { ApiAppleNote, ApiNoteLink } from '../shared/appleNote.ts'
import { oneLine } from '../shared/oneLine.ts'

const SNIPPET_CHARS = 160

/**
 * A dismissed link gives an empty list, which `flatMap` in `noteOf` drops.
 */
const linkOf = ({ targetKind, targetId, origin, score }: AppleNoteLink): ApiNoteLink[] =>
  origin === 'dismissed' ? [] : [{ targetKind, targetId, origin, score }]

/**
 * A derived note takes its original's creation date and title where that row was found; else it
 * keeps its own date, and the title is null.
 */
function noteOf(
  row: AppleNoteRow,
  original: AppleNoteRow | undefined,
  links: readonly AppleNoteLink[],
  { marks, chords }: Partial<NoteFormatting> = {},
): ApiAppleNote {
  // What isn't named here goes to the window through `facts`, so a field added to the row is sent
  // too unless it's taken out on this line.
  const { noteId, derivedFromNoteId, lyricModelHash, ...facts } = row
  return {
    ...facts,
    id: noteId,
    bodyMarks: marks ?? null,
    bodyChords: chords?.lines ?? null,
    bodyChordMarks: chords?.marks ?? null,
    createdAt: original?.createdAt || row.createdAt,
    snippet: oneLine(row.bodyText).slice(0, SNIPPET_CHARS),
    lyrics: effectiveLyricVerdict(row),
    derivedFrom: derivedFromNoteId ? { id: derivedFromNoteId, title: original?.title ?? null } : null,
    links: links.flatMap(linkOf),
  }
}

const originalsOf = (index: ReadableIndex, rows: readonly AppleNoteRow[]) =>
  listAppleNotesByIds(
    index,
    rows.flatMap(({ derivedFromNoteId }) => derivedFromNoteId ?? []),
  )

/** The notes as the window gets them, with the same few questions to the index however many there are. */
export function describeNotes(index: ReadableIndex, rows: readonly AppleNoteRow[]) {
  const originals = originalsOf(index, rows)
  const marks = readAllNoteMarks(index)
  const chords = readAllNoteChords(index)
  const links = listAppleNoteLinksByNote(
    index,
    rows.map(({ noteId }) => noteId),
  )
  return rows.map((row) =>
    noteOf(row, originals.get(row.derivedFromNoteId ?? ''), links.get(row.noteId) ?? [], {
      marks: marks.get(row.noteId) ?? null,
      chords: chords.get(row.noteId) ?? null,
    }),
  )
}

/** The notes linked to a recording, each with that link alone and as plain text. */
export function describeLinkedNotes(index: ReadableIndex, recordingId: string) {
  const links = listAppleNoteLinksForTarget(index, 'recording', recordingId)
  const rows = listAppleNotesByIds(
    index,
    links.map(({ noteId }) => noteId),
  )
  const originals = originalsOf(index, [...rows.values()])
  // Goes by the links and not the rows, which keeps the links' order; a link whose note isn't in
  // the index gives nothing.
  return links.flatMap((link) => {
    const row = rows.get(link.noteId)
    return row ? [noteOf(row, originals.get(row.derivedFromNoteId ?? ''), [link])] : []
  })
}
