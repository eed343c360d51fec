import { readFile } from 'node:fs/promises'
import { isRecord } from '../shared/isRecord.ts'
import { threeDecimals } from '../shared/threeDecimals.ts'
import type { TimedWord, TranscriptSegment } from '../shared/transcript.ts'

/** The words as Voice Memos heard them. It keeps them inside the recording's audio file. */
export interface EmbeddedTranscript {
  locale: string
  text: string
  words: TimedWord[]
}

const SEGMENT_GAP_SECONDS = 1
const SEGMENT_MAX_WORDS = 12

const BOX_TYPE = 'tsrp'
const QUOTE = 0x22
const BACKSLASH = 0x5c
const OPENING_BRACE = 0x7b
const CLOSING_BRACE = 0x7d

/**
 * Where the JSON object that begins at `start` ends; null when it never does. Going byte by byte is safe: in UTF-8 no
 * other character holds these four.
 */
function endOfObject(bytes: Buffer, start: number) {
  let depth = 0
  let inString = false
  for (let at = start; at < bytes.length; at++) {
    const byte = bytes[at]
    if (inString) {
      if (byte === BACKSLASH) at++
      else if (byte === QUOTE) inString = false
    } else if (byte === QUOTE) inString = true
    else if (byte === OPENING_BRACE) depth++
    else if (byte === CLOSING_BRACE && --depth === 0) return at + 1
  }
  return null
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** Text and attributes take turns in the list; null when it isn't such a list. */
function pairs(list: unknown) {
  if (!Array.isArray(list) || list.length % 2 !== 0) return null
  const found: { text: string; attributes: unknown }[] = []
  for (let at = 0; at < list.length; at += 2) {
    const text: unknown = list[at]
    if (typeof text !== 'string') return null
    found.push({ text, attributes: list[at + 1] })
  }
  return found
}

/** Runs of text, each with its attributes beside it or with their place in a table. */
function textRuns(attributedString: unknown) {
  if (!isRecord(attributedString)) return pairs(attributedString)
  const { runs, attributeTable } = attributedString
  const indexed = pairs(runs)
  if (!indexed || !Array.isArray(attributeTable)) return null
  if (!indexed.every(({ attributes }) => Number.isInteger(attributes))) return null
  return indexed.map(({ text, attributes }) => ({ text, attributes: attributeTable[Number(attributes)] }))
}

function timeRange(attributes: unknown) {
  const range = isRecord(attributes) ? attributes.timeRange : null
  if (!Array.isArray(range)) return null
  const [start, end]: unknown[] = range
  if (typeof start !== 'number' || typeof end !== 'number') return null
  // JSON can hold numbers too large to be finite.
  return Number.isFinite(start) && Number.isFinite(end) && end >= start ? { start, end } : null
}

export function parseEmbeddedTranscript(value: unknown): EmbeddedTranscript | null {
  if (!isRecord(value) || !isRecord(value.locale)) return null
  const { identifier } = value.locale
  const runs = textRuns(value.attributedString)
  if (typeof identifier !== 'string' || !runs) return null
  const words: TimedWord[] = []
  for (const run of runs) {
    const text = run.text.trim()
    if (text === '') continue
    const range = timeRange(run.attributes)
    if (!range) return null
    words.push({ text, ...range })
  }
  if (words.length === 0) return null
  return {
    locale: identifier.replaceAll('_', '-'),
    text: runs
      .map((run) => run.text)
      .join('')
      .trim(),
    words,
  }
}

/** The first transcript in the file. Sound may hold the same bytes by chance: what doesn't read as one is passed over. */
export function readEmbeddedTranscript(bytes: Buffer) {
  const marker = `${BOX_TYPE}{`
  for (let found = bytes.indexOf(marker); found !== -1; found = bytes.indexOf(marker, found + 1)) {
    const start = found + BOX_TYPE.length
    const end = endOfObject(bytes, start)
    const transcript = end && parseEmbeddedTranscript(parseJson(bytes.toString('utf8', start, end)))
    if (transcript) return transcript
  }
  return null
}

/** Null when there is none or the file can't be read: the recording is then transcribed like any other. */
export async function readEmbeddedTranscriptFile(path: string) {
  const bytes = await readFile(path).catch(() => null)
  return bytes && readEmbeddedTranscript(bytes)
}

/** Lines of up to twelve words, with a new one after every pause. */
export function embeddedTranscriptSegments(words: readonly TimedWord[]): TranscriptSegment[] {
  const lines: TimedWord[][] = []
  for (const word of words) {
    const line = lines.at(-1)
    const previous = line?.at(-1)
    const goesOn = previous && word.start - previous.end <= SEGMENT_GAP_SECONDS
    if (line && goesOn && line.length < SEGMENT_MAX_WORDS) line.push(word)
    else lines.push([word])
  }
  return lines.map((line) => ({
    t: threeDecimals(line[0]?.start ?? 0),
    text: line.map(({ text }) => text).join(' '),
  }))
}
