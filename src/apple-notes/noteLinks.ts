import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import { type NoteLinkScope, replaceAutoRecordingLinks } from '../database/appleNoteLinks.ts'
import { listAppleNotes, listAppleNotesByIds } from '../database/appleNotes.ts'
import { effectiveLyricVerdict } from '../database/lyricVerdict.ts'
import { getRecordingStates } from '../database/recordingState.ts'
import { getTranscriptsByIds, listReadyTranscriptsForGrouping } from '../database/transcripts.ts'
import { prepareLines } from '../grouping/compareLines.ts'
import { sharesEnoughLines } from '../grouping/comparePair.ts'
import { scoreLinesBetween } from '../grouping/linesBetween.ts'
import { DEFAULT_GROUPING_THRESHOLDS } from '../grouping/thresholds.ts'
import { isTranscriptTrusted } from '../transcription/transcriptQuality.ts'

/** A note and a take that share less have a line or two in common by chance. */
const NOTE_LINK_MIN_SCORE = 0.3

interface LinkableNote {
  noteId: string
  bodyText: string
}

interface LinkableTake {
  recordingId: string
  transcript: string
  /** The texts of its timed lines. */
  segments: readonly string[]
}

/** Which takes sing which notes: lines that both have tell it, one wrong word in each notwithstanding. */
export function findNoteTakeLinks(notes: readonly LinkableNote[], takes: readonly LinkableTake[]) {
  const scores = scoreLinesBetween(
    notes.map(({ bodyText }) => prepareLines(bodyText, null)),
    takes.map(({ transcript, segments }) => prepareLines(transcript, segments)),
    DEFAULT_GROUPING_THRESHOLDS,
  )
  return scores.flatMap(({ text, other, score }) => {
    const [note, take] = [notes[text], takes[other]]
    const isLink = score.score >= NOTE_LINK_MIN_SCORE && sharesEnoughLines(score, DEFAULT_GROUPING_THRESHOLDS)
    return note && take && isLink
      ? [{ noteId: note.noteId, recordingId: take.recordingId, score: score.score }]
      : []
  })
}

/** Trashed notes and those with a working version keep their suggestions, so that they're there when the note comes back. */
function lyricNotes(index: ReadableIndex, { noteIds }: NoteLinkScope) {
  if (!noteIds) return listAppleNotes(index, { lyrics: true })
  return [...listAppleNotesByIds(index, noteIds).values()].filter((note) =>
    ['lyrics', 'maybe'].includes(effectiveLyricVerdict(note) ?? ''),
  )
}

function singableTakes(index: ReadableIndex, { recordingIds }: NoteLinkScope): LinkableTake[] {
  const transcripts = recordingIds
    ? [...getTranscriptsByIds(index, recordingIds)].filter(([, { status }]) => status === 'ready')
    : [...listReadyTranscriptsForGrouping(index)]
  const trusted = transcripts.filter(([, { speechKind }]) => isTranscriptTrusted(speechKind))
  const states = getRecordingStates(
    index,
    trusted.map(([id]) => id),
  )
  return trusted.flatMap(([recordingId, { text, segments }]) =>
    states.has(recordingId)
      ? []
      : [{ recordingId, transcript: text, segments: segments.map((segment) => segment.text) }],
  )
}

/** Puts fresh suggestions in place of the scope's old ones, and tells how much was compared and found. */
export function linkNotes(index: WritableIndex, scope: NoteLinkScope) {
  const notes = lyricNotes(index, scope)
  const takes = notes.length ? singableTakes(index, scope) : []
  const links = findNoteTakeLinks(notes, takes)
  replaceAutoRecordingLinks(index, scope, links)
  return { notes: notes.length, takes: takes.length, links: links.length }
}
