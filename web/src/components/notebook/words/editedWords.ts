import { alignEdited, alignLines, LINE_MATCH_THRESHOLD, lineSimilarities } from '#shared/alignLines.ts'
import { putRowsBack } from '#shared/rowsWithoutWords.ts'
import type { TextMark, TranscriptSegment } from '#shared/transcript.ts'
import type { WordsView } from '../../../data/edition.ts'
import { buildLyricSegments, type EditorSeed } from '../../../data/transcriptEdit.ts'
import { sameValue } from '../../../state/withChanges.ts'

/** An edit of a take's words. It can be written down and gone on with. */
export interface EditedWords {
  view: WordsView
  /** The words that it replaces. */
  known: readonly TranscriptSegment[]
  /** The lines that it began with. */
  opened: EditorSeed
  /** The lines as they are now. */
  typed: EditorSeed
  /** The words as they were last saved while the edit stayed open. */
  sent?: readonly TranscriptSegment[]
}

/** For each new line the old one whose chords it has, or -1. */
function chordSources(lines: readonly string[], oldLines: readonly string[]) {
  const likeness = lineSimilarities(lines, oldLines)
  const partners = alignLines(lines, oldLines, likeness)
  const sources = [...partners]
  const taken = new Set(partners)
  const take = (at: number, source: number) => {
    if (sources[at] !== -1 || taken.has(source)) return
    sources[at] = source
    taken.add(source)
  }
  // A verse that was moved comes with its chords, also where a word of it was changed. A line may have none, as "♪".
  const isSame = (at: number, source: number) => lines[at] === oldLines[source]
  const isAlike = (at: number, source: number) => (likeness[at]?.[source] ?? 0) >= LINE_MATCH_THRESHOLD
  for (const matches of [isSame, isAlike]) {
    for (const at of lines.keys()) {
      take(
        at,
        oldLines.findIndex((_, source) => matches(at, source) && !taken.has(source)),
      )
    }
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

/** The old lines beside this one that went into the new line, too: it's more like all of them together than like fewer. */
function joinedLines(
  line: string,
  oldLines: readonly string[],
  source: number,
  isLeft: (index: number) => boolean,
) {
  const likeness = (first: number, last: number) =>
    lineSimilarities([line], [oldLines.slice(first, last + 1).join(' ')])[0]?.[0] ?? 0
  let first = source
  let last = source
  while (isLeft(first - 1) && likeness(first - 1, last) > likeness(first, last)) first--
  while (isLeft(last + 1) && likeness(first, last + 1) > likeness(first, last)) last++
  return { first, last }
}

/** The rows of lines that became one, each over its own words. Their order is that of the lines. */
function joinedChords(line: string, old: EditorSeed, oldIndexes: readonly number[]) {
  let chords = ''
  let marks: TextMark[] | undefined
  let from = 0
  for (const index of oldIndexes) {
    const before = old.lines[index] ?? ''
    const words = before.trim()
    const found = line.indexOf(words, from)
    // The row counts from where its line began.
    const column = Math.max(from, found - before.indexOf(words))
    if (found >= 0) from = found + words.length
    const row = old.chords[index] ?? ''
    if (!row.trim()) continue
    const place = chords ? Math.max(column, chords.length + 1) : column
    const moved = old.chordMarks[index]?.map((mark) => ({
      ...mark,
      start: mark.start + place,
      end: mark.end + place,
    }))
    chords = chords.padEnd(place) + row
    if (moved) marks = [...(marks ?? []), ...moved]
  }
  return { chords, marks }
}

const rowsOf = ({ lines, lineMarks, chords, chordMarks }: EditorSeed) =>
  lines.map((text, at) => ({
    text,
    marks: lineMarks[at],
    chords: chords[at] ?? '',
    chordMarks: chordMarks[at],
  }))

/**
 * Nobody sees the chords in the text view, so each row follows the words that it stood over, and those over no words stay
 * between the lines. They go when all words do.
 */
function withHiddenChords(typed: EditorSeed, old: EditorSeed): EditorSeed {
  const { lines } = typed
  const withWords = (all: readonly string[]) => [...all.keys()].filter((index) => all[index]?.trim())
  const textsAt = (all: readonly string[], indexes: readonly number[]) =>
    indexes.map((index) => all[index]?.trim() ?? '')
  const indexes = withWords(lines)
  const oldIndexes = withWords(old.lines)
  const chords = lines.map(() => '')
  const chordMarks: EditorSeed['chordMarks'] = lines.map(() => undefined)
  const texts = textsAt(lines, indexes)
  const oldTexts = textsAt(old.lines, oldIndexes)
  const sources = alignEdited(texts, oldTexts, chordSources)
  const taken = new Set(sources)
  const isLeft = (index: number) => index in oldTexts && !taken.has(index)
  for (const [at, index] of indexes.entries()) {
    const source = sources[at] ?? -1
    const oldIndex = oldIndexes[source] ?? -1
    chords[index] = old.chords[oldIndex] ?? ''
    chordMarks[index] = old.chordMarks[oldIndex]
    const line = texts[at] ?? ''
    if (source < 0 || line === oldTexts[source]) continue
    const { first, last } = joinedLines(line, oldTexts, source, isLeft)
    if (first === last) continue
    const joined = joinedChords(lines[index] ?? '', old, oldIndexes.slice(first, last + 1))
    chords[index] = joined.chords
    chordMarks[index] = joined.marks
  }
  const followed = { ...typed, chords, chordMarks }
  if (!indexes.length) return followed
  const rows = putRowsBack(rowsOf(followed), rowsOf(old), sources)
  return {
    lines: rows.map(({ text }) => text),
    lineMarks: rows.map(({ marks }) => marks),
    chords: rows.map((row) => row.chords),
    chordMarks: rows.map((row) => row.chordMarks),
  }
}

/** What an edit comes to, as it's stored. */
export function segmentsOf({ view, known, opened, typed }: EditedWords) {
  const isHidden = view === 'text' && opened.chords.some(Boolean)
  const { lines, lineMarks, chords, chordMarks } = isHidden ? withHiddenChords(typed, opened) : typed
  return buildLyricSegments(lines, chords, known, lineMarks, chordMarks)
}

export const isChanged = (edit: EditedWords) =>
  !sameValue(segmentsOf(edit), edit.sent ?? segmentsOf({ ...edit, typed: edit.opened }))

const isWithin = (line: TranscriptSegment, other: TranscriptSegment) =>
  other.text.includes(line.text.trim()) &&
  (other.chords ?? '').includes(line.chords?.trimEnd() ?? '') &&
  (!line.marks || sameValue(line.marks, other.marks)) &&
  (!line.chordMarks || sameValue(line.chordMarks, other.chordMarks))

/** Whether these words have every line that was typed in the editor, so that the edit can go and nothing is lost. */
export function holdAll(words: readonly TranscriptSegment[], typed: readonly TranscriptSegment[]) {
  let next = 0
  return typed.every((line) => {
    if (!line.text.trim() && !line.chords?.trim()) return true
    const at = words.findIndex((other, index) => index >= next && isWithin(line, other))
    next = at + 1
    return at >= 0
  })
}
