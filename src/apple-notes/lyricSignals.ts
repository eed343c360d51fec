import {
  BULLET_RE,
  CHORD_LINE_RE,
  digitsIn,
  isPhoneLine,
  MARKER_RE,
  POSTCODE_RE,
  PRONOUN_RE,
  RECEIPT_RE,
  STREET_RE,
} from './linePatterns.ts'
import { repeatedLineShare } from './repeatedLines.ts'

/** The words that hold sentences together. Lists hardly have any. */
const FUNCTION_WORDS = new Set(
  `the a an and or but i you me my we our us he she it they them his her its their your of to in on at for with from by
  as is are was were be been am do did done have has had not no so if then than that this these those there here what
  when where who how why up down out over into just like all any some more most very can will would could should got get
  go come back oh yeah`.split(/\s+/),
)

const SHORT_LINE = 60
const LONG_LINE = 200
const MARKER_LINE = 40
/** Where prose would wrap. */
const WRAP = 70

/** Lower case, with nothing left but ASCII letters, digits, apostrophes and single spaces. */
const normalizeLine = (line: string) =>
  line
    .toLowerCase()
    .replace(/[^a-z\d']+/g, ' ')
    .trim()

/** The upper one of two middle values. */
const median = (values: readonly number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0

/** How many blocks between blank lines are as long as a stanza. */
function countStanzas(lines: readonly string[]) {
  const sizes = [0]
  for (const line of lines) {
    if (line) sizes.push((sizes.pop() ?? 0) + 1)
    else sizes.push(0)
  }
  return sizes.filter((size) => size >= 2 && size <= 12).length
}

/** What the lines say, rather than how they stand. */
export function wordSignals(lines: readonly string[]) {
  const wordsByLine = lines.map((line) => normalizeLine(line).split(' ').filter(Boolean))
  const words = wordsByLine.flat()
  return {
    medianWordsPerLine: median(wordsByLine.map((line) => line.length)),
    /** Of all words. */
    functionWordShare: words.filter((word) => FUNCTION_WORDS.has(word)).length / Math.max(1, words.length),
    pronounLineShare: lines.filter((line) => PRONOUN_RE.test(line)).length / Math.max(1, lines.length),
  }
}

/** What the detector goes by. A share is one of all lines that aren't blank, unless it says otherwise. */
export function lyricSignals(text: string) {
  const allLines = text.split('\n').map((line) => line.trim())
  const lines = allLines.filter(Boolean)

  const count = (fits: (line: string) => boolean) => lines.filter(fits).length
  const share = (fits: (line: string) => boolean) => count(fits) / Math.max(1, lines.length)
  return {
    lines: lines.length,
    medianLineChars: median(lines.map((line) => line.length)),
    shortLineRatio: share((line) => line.length <= SHORT_LINE),
    /** Above 1 when lines end sooner than they'd have to. */
    breakDensity: lines.length / Math.max(1, Math.ceil(text.length / WRAP)),
    stanzas: countStanzas(allLines),
    ...wordSignals(lines),
    repeatedLineShare: repeatedLineShare(lines.map(normalizeLine)),
    markerLines: count((line) => line.length < MARKER_LINE && MARKER_RE.test(line)),
    chordLines: count((line) => CHORD_LINE_RE.test(line)),
    bulletShare: share((line) => BULLET_RE.test(line)),
    longLineShare: share((line) => line.length > LONG_LINE),
    urls: text.match(/https?:\/\//g)?.length ?? 0,
    /** Of all characters. */
    digitShare: digitsIn(text) / Math.max(1, text.length),
    phoneLineShare: share(isPhoneLine),
    addressLineShare: share((line) => STREET_RE.test(line) || POSTCODE_RE.test(line)),
    receiptLineShare: share((line) => RECEIPT_RE.test(line)),
  }
}

export type LyricSignals = ReturnType<typeof lyricSignals>
