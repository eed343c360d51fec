import { elapsedClock } from '../shared/clock.ts'
import { dateAndTime } from '../shared/dates.ts'
import { withoutBlankEnds } from '../shared/rowsWithoutWords.ts'
import { shiftMarks } from '../shared/textMarks.ts'
import type { TranscriptRow, TranscriptSegment } from '../shared/transcript.ts'
import { chordSheetLine, EMPTY_LINE } from './lyricNoteHtml.ts'
import { isBlank } from './noteTitles.ts'
import { escapeHtml, styledLineHtml } from './styledLineHtml.ts'

/** What a track's note tells beside its words. */
export interface NoteRecording {
  title: string | null
  /** Stands in for a title that's missing. */
  originalTitle?: string | null
  recordedAt: string | null
  durationSeconds: number | null
  /** Only of a recording whose analysis is ready. */
  contentStyle: string | null
}

export type NoteTranscript = Pick<
  TranscriptRow,
  'segments' | 'isPartial' | 'sampleStartSeconds' | 'sampleSeconds'
>

/** Notes names a note after its first line, so the title stands there. */
export interface NoteHtml {
  title: string
  html: string
}

const resolveNoteTitle = ({ title, originalTitle }: Pick<NoteRecording, 'title' | 'originalTitle'>) =>
  title?.trim() || originalTitle?.trim() || 'Untitled sketch'

const twoDigitClock = (seconds: number) => elapsedClock(seconds).padStart('00:00'.length, '0')

function factsOf(
  { recordedAt, durationSeconds, contentStyle }: NoteRecording,
  { isPartial, sampleStartSeconds: start, sampleSeconds }: NoteTranscript,
) {
  const date = new Date(recordedAt ?? '')
  return [
    !Number.isNaN(date.getTime()) && dateAndTime(date),
    Number.isFinite(durationSeconds) && elapsedClock(durationSeconds ?? 0),
    contentStyle,
    isPartial && `Sample ${twoDigitClock(start)}–${twoDigitClock(start + sampleSeconds)}`,
  ].filter((fact) => typeof fact === 'string')
}

function plainLine({ text, marks }: TranscriptSegment) {
  const words = text.trim()
  const shift = text.length - text.trimStart().length
  return words && `<div>${styledLineHtml(words, shiftMarks(marks, shift, words.length))}</div>`
}

/** Nothing goes from the front of these lines: a chord's place is counted from there. */
function chordSheetLines({ text, marks, chords = '', chordMarks }: TranscriptSegment) {
  const [over, words] = [chords.trimEnd(), text.trimEnd()]
  return [
    over && chordSheetLine(styledLineHtml(over, chordMarks, { baseBold: true, keepSpaces: 'all' })),
    words && chordSheetLine(styledLineHtml(words, marks, { keepSpaces: 'runs' })),
  ]
}

export const hasChords = ({ chords }: TranscriptSegment) => !isBlank(chords ?? '')

/** People write chords as plain words, too, and put them in their places with spaces. */
const hasColumns = ({ text }: TranscriptSegment) => /\t|[ \u00a0]{3}/.test(text.trim())

/** The lines of the words, with those that part the verses. */
function linesHtml(segments: readonly TranscriptSegment[]) {
  const isSheet = segments.some((line) => hasChords(line) || hasColumns(line))
  return withoutBlankEnds(segments).flatMap((line) => {
    if (isBlank(line.text) && !hasChords(line)) return EMPTY_LINE
    return isSheet ? chordSheetLines(line) : plainLine(line)
  })
}

/** The note that a track becomes. It's a chord sheet as soon as one line has chords. */
export function buildNoteHtml(recording: NoteRecording, transcript: NoteTranscript): NoteHtml {
  const title = resolveNoteTitle(recording)
  const facts = factsOf(recording, transcript).map(escapeHtml).join(' · ')
  const lines = [
    `<h1>${escapeHtml(title)}</h1>`,
    facts && `<div><i>${facts}</i></div><br/>`,
    ...linesHtml(transcript.segments),
    '<br/><div><i>Exported from Pellucrane</i></div>',
  ]
  return { title, html: lines.filter(Boolean).join('\n') }
}

/** A note without its title and its facts. */
export const belowHeading = (html: string) =>
  html.replace(/^<h1>.*<\/h1>(\n<div><i>.*<\/i><\/div><br\/>)?/, '')

/** The note of a memo at work: its title and its words. */
export function buildPlainNoteHtml(
  recording: NoteRecording,
  { segments }: Pick<NoteTranscript, 'segments'>,
): NoteHtml {
  const title = resolveNoteTitle(recording)
  const words = segments.map(({ text }) => text.trim()).filter(Boolean)
  const lines = [`<h1>${escapeHtml(title)}</h1>`, ...words.map((text) => `<div>${escapeHtml(text)}</div>`)]
  return { title, html: lines.join('\n') }
}
