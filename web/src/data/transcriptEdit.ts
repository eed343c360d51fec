import { isSung } from '#shared/contentStyles.ts'
import { splitLyricLines } from '#shared/lyricLines.ts'
import { withoutBlankEnds } from '#shared/rowsWithoutWords.ts'
import { normalizeMarks } from '#shared/textMarks.ts'
import type { TextMark, TranscriptSegment } from '#shared/transcript.ts'
import type { UiRecording } from './types.ts'

/**
 * Words are stored as timed segments and shown as lines. Whatever shows, times or edits them cuts them here, so that a
 * line has one number everywhere.
 */

type Marks = TextMark[] | undefined

/** "[Verse 2]" or "(guitar solo)", also with unlike brackets. */
const PART_ANNOTATION = /[[(]([^[\]()]+)[\])]/g

export const formatPartAnnotations = (line: string) =>
  line.replace(PART_ANNOTATION, (_match, part: string) => {
    const name = part.trim().replace(/\s+/g, ' ')
    return name && `[ ${name} ]`
  })

/** Its spaces hold the chords over their syllables, so they stay; a blank line is none. */
function chordLine(chords: string | undefined, marks: Marks) {
  if (!chords?.trim()) return {}
  const chordMarks = normalizeMarks(marks, chords.length)
  return { chords, ...(chordMarks && { chordMarks }) }
}

/** Most lines are. In a large library there are so many that a copy of each would hold the window back. */
const isShownAsStored = ({ text, marks, chords, chordMarks }: TranscriptSegment, areUsers: boolean) =>
  !marks && !chords && !chordMarks && (areUsers || !/[[(]/.test(text))

/** The user's words stand as they wrote them. A line with styles isn't rewritten either: they would slip off their words. */
export const apiSegmentsToUi = (
  segments: readonly TranscriptSegment[],
  { areUsers = false } = {},
): TranscriptSegment[] =>
  segments.map((segment) => {
    if (isShownAsStored(segment, areUsers)) return segment
    const { t, text } = segment
    const marks = normalizeMarks(segment.marks, text.length)
    return {
      t,
      text: marks || areUsers ? text : formatPartAnnotations(text),
      ...(marks && { marks }),
      ...chordLine(segment.chords, segment.chordMarks),
    }
  })

export const hasFormatting = ({ marks, chordMarks }: TranscriptSegment) =>
  Boolean(marks?.length || chordMarks?.length)

export const isLyricsTranscript = ({
  transcriptMeta,
  contentStyle,
}: Pick<UiRecording, 'transcriptMeta' | 'contentStyle'>) =>
  transcriptMeta?.speechKind === 'lyrics' || isSung(contentStyle)

/** The lines a segment shows as. One with styles is always a single line, just as it was saved. */
export const segmentLines = (segment: TranscriptSegment, lyrics: boolean) =>
  lyrics && !hasFormatting(segment) ? splitLyricLines(segment.text) : [segment.text]

/** Four lists with one entry for each line. */
export interface EditorSeed {
  lines: string[]
  lineMarks: Marks[]
  chords: string[]
  chordMarks: Marks[]
}

/** Chords stand over the first line of their segment. */
export function editorSeed(segments: readonly TranscriptSegment[], lyrics: boolean): EditorSeed {
  const seed: EditorSeed = { lines: [], lineMarks: [], chords: [], chordMarks: [] }
  for (const segment of segments) {
    for (const [index, line] of segmentLines(segment, lyrics).entries()) {
      const first = index === 0 ? segment : undefined
      seed.lines.push(line)
      seed.lineMarks.push(first?.marks)
      seed.chords.push(first?.chords ?? '')
      seed.chordMarks.push(first?.chordMarks)
    }
  }
  return seed
}

/**
 * The segments to save for edited lines, as they stand but for the blanks at their ends and around them all. Times follow
 * positions, not words: what was heard when is told by the machine's own words, which are kept beside these. A blank line
 * uses up none.
 */
export function buildLyricSegments(
  lines: readonly string[],
  chordRows: readonly string[],
  existing: readonly TranscriptSegment[],
  lineMarks: readonly Marks[] = [],
  chordMarks: readonly Marks[] = [],
) {
  const times = existing.filter(({ text }) => text.trim()).map(({ t }) => t)
  const segments: TranscriptSegment[] = []
  let written = 0
  for (const [index, line] of lines.entries()) {
    const text = line.trimEnd()
    const marks = normalizeMarks(lineMarks[index], text.length)
    segments.push({
      t: text ? (times[written] ?? times.at(-1) ?? written) : (segments.at(-1)?.t ?? 0),
      text,
      ...(marks && { marks }),
      ...chordLine(chordRows[index], chordMarks[index]),
    })
    if (text) written++
  }
  return withoutBlankEnds(segments)
}
