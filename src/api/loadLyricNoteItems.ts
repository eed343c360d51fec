/*
 * Turns visible recordings into note items, followed by the working versions kept as Apple notes.
 * The library is listed and its visibility settled once; then the recordings are read in batches,
 * with a pause after each. Every batch gets the index through its own `withIndex` call, so none is
 * held across a pause.
 */
import { setImmediate } from 'node:timers/promises'
import { readAllNoteChords, readAllNoteMarks } from '../apple-notes/formattingStore.ts'
import { lyricNoteItems, workingVersionItems } from '../apple-notes/lyricNoteItems.ts'
import type { LyricNoteItem } from '../apple-notes/writeNote.ts'
import type { ReadableIndex } from '../database/access.ts'
import { getAnalysesByIds } from '../database/analyses.ts'
import { listAppleNotes } from '../database/appleNotes.ts'
import type { RecordingState } from '../database/recordingState.ts'
import { getTitleSuggestionsByIds } from '../database/titleSuggestions.ts'
import { getShownTranscriptsByIds } from '../database/transcripts.ts'
import { shownTitleFor } from '../library/shownTitle.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { visibleRecordings } from './listLibrary.ts'
import type { ServerState } from './serverState.ts'

/** So many are read and written as notes before others get their turn: a library has thousands. */
const RECORDINGS_AT_ONCE = 25

/**
 * Looks up titles, transcripts and analyses for the whole batch at once, then joins them by source
 * id, so the number of lookups doesn't depend on the batch's size.
 */
function itemsOf(
  index: ReadableIndex,
  records: readonly VoiceMemoRecord[],
  states: ReadonlyMap<string, RecordingState>,
) {
  const ids = records.map(({ sourceId }) => sourceId)
  const titles = getTitleSuggestionsByIds(index, ids)
  const transcripts = getShownTranscriptsByIds(index, ids)
  const analyses = getAnalysesByIds(index, ids)
  return lyricNoteItems(
    records.map((record) => {
      const { sourceId, recordedAt, durationSeconds } = record
      const analysis = analyses.get(sourceId)
      // Only a ready analysis tells its style; a missing or unfinished one gives null. A visible
      // recording in the trash goes out as archived.
      return {
        sourceId,
        madeOn: String(record.rawMetadata.madeOn ?? ''),
        title: shownTitleFor(record, titles.get(sourceId)),
        recordedAt,
        durationSeconds,
        contentStyle: analysis?.status === 'ready' ? analysis.contentStyle : null,
        archived: states.get(sourceId) === 'trashed',
        transcript: transcripts.get(sourceId),
      }
    }),
  )
}

/**
 * Marks and chords are read for all notes in one go and matched by note id; a note without them
 * gets null.
 */
function listWorkingVersions(index: ReadableIndex) {
  const marks = readAllNoteMarks(index)
  const chords = readAllNoteChords(index)
  return listAppleNotes(index, { excludeTrashed: true }).map((note) => ({
    ...note,
    marks: marks.get(note.noteId) ?? null,
    chords: chords.get(note.noteId) ?? null,
  }))
}

/** The notes of an export of all lyrics: the tracks in the library's order, or only one of them, then the working versions. */
export async function loadLyricNoteItems({ library, withIndex }: ServerState, only?: string) {
  const { records: all } = await library.list()
  // An id that matches nothing leaves no tracks, but the working versions still follow.
  const records = only === undefined ? all : all.filter(({ sourceId }) => sourceId === only)
  // The states are taken once for all batches, so a recording trashed during a pause still goes
  // out as it was at the start.
  const { visible, states } = withIndex((index) => visibleRecordings(index, records))
  const items: LyricNoteItem[] = []
  // With 60 visible recordings the batches hold 25, 25 and 10.
  for (let at = 0; at < visible.length; at += RECORDINGS_AT_ONCE) {
    const some = visible.slice(at, at + RECORDINGS_AT_ONCE)
    items.push(...withIndex((index) => itemsOf(index, some, states)))
    await setImmediate()
  }
  return [...items, ...withIndex((index) => workingVersionItems(listWorkingVersions(index)))]
}
