import type { TranscriptSegment } from '#shared/transcript.ts'
import type { WordsView } from '../../../data/edition.ts'
import { buildLyricSegments, type EditorSeed } from '../../../data/transcriptEdit.ts'
import { sameValue } from '../../../state/withChanges.ts'
import { alignLines } from './lineTiming.ts'

/** An edit of a take's words. It can be written down and gone on with. */
export interface EditedWords {
  view: WordsView
  /** The words that it replaces. */
  known: readonly TranscriptSegment[]
  /** The lines that it began with. */
  opened: EditorSeed
  /** The lines as they are now. */
  typed: EditorSeed
  /** What was saved of it while it stayed open. */
  sent?: readonly TranscriptSegment[]
}

/** For each new line the old one whose chords it has, or -1. */
function chordSources(lines: readonly string[], oldLines: readonly string[]) {
  const partners = alignLines(lines, oldLines)
  const sources = [...partners]
  const taken = new Set(partners)
  const take = (at: number, source: number) => {
    if (sources[at] !== -1 || taken.has(source)) return
    sources[at] = source
    taken.add(source)
  }
  // A verse that was moved comes with its chords.
  for (const [at, line] of lines.entries()) {
    take(
      at,
      oldLines.findIndex((old, source) => old === line && !taken.has(source)),
    )
  }
  // A rewritten line has those of the old one in its place.
  let place = -1
  for (const [at, partner] of partners.entries()) {
    place = partner < 0 ? place + 1 : partner
    const nextPair = partners.find((next, later) => later > at && next >= 0) ?? oldLines.length
    if (place < nextPair) take(at, place)
  }
  return sources
}

/** Nobody sees the chords in the text view, so each row follows the words that it stood over. */
function followingChords(lines: readonly string[], old: EditorSeed) {
  const withWords = (all: readonly string[]) => [...all.keys()].filter((index) => all[index]?.trim())
  const textsAt = (all: readonly string[], indexes: readonly number[]) =>
    indexes.map((index) => all[index]?.trim() ?? '')
  const indexes = withWords(lines)
  const oldIndexes = withWords(old.lines)
  const chords = lines.map(() => '')
  const chordMarks: EditorSeed['chordMarks'] = lines.map(() => undefined)
  const sources = chordSources(textsAt(lines, indexes), textsAt(old.lines, oldIndexes))
  for (const [at, index] of indexes.entries()) {
    const oldIndex = oldIndexes[sources[at] ?? -1] ?? -1
    chords[index] = old.chords[oldIndex] ?? ''
    chordMarks[index] = old.chordMarks[oldIndex]
  }
  return { chords, chordMarks }
}

/** What an edit comes to, as it's stored. */
export function segmentsOf({ view, known, opened, typed }: EditedWords) {
  const isHidden = view === 'text' && opened.chords.some(Boolean)
  const { chords, chordMarks } = isHidden ? followingChords(typed.lines, opened) : typed
  return buildLyricSegments(typed.lines, chords, known, typed.lineMarks, chordMarks)
}

export const isChanged = (edit: EditedWords) =>
  !sameValue(segmentsOf(edit), edit.sent ?? segmentsOf({ ...edit, typed: edit.opened }))
