/*
 * Checks how words typed for a track live on beside what a machine hears in its recording. The
 * typed lines stand in the transcript and also in a row of their own. A hearing puts a blank line
 * and the heard lines below them, and the next one may replace that lower part as long as the user
 * hasn't worked on it. Between hearings the tests correct, clear, release or add chords to the
 * words, then read the transcript back to see what stayed.
 */
import type { Database } from 'better-sqlite3'
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import type { TranscriptSegment } from '../shared/transcript.ts'
import { upsertTranscript } from './machineTranscripts.ts'
import { getTranscript } from './transcripts.ts'
import { appendedSegments, getTypedWords, setTypedCombinedText, setTypedWords } from './typedWords.ts'
import { releaseUserWrittenTranscript, updateUserTranscript, withdrawTranscript } from './userTranscripts.ts'

/**
 * Typed lines carry time 0, while the heard ones below come at 3.2.
 */
const TYPED = [
  { t: 0, text: 'first' },
  { t: 0, text: 'second' },
]

/** As after a recording took over a words-only track. */
function trackWithTypedWords() {
  const index = openTestIndex()
  // Both writes are needed: this one puts the lines in force, the next records them as typed. With
  // this one alone they would be plain words of the user's, which even a forced hearing leaves as
  // they are.
  updateUserTranscript(index, 'rec:1', TYPED)
  setTypedWords(index, 'rec:1', TYPED)
  return index
}

const hear = (index: Database, text: string, status: 'ready' | 'failed' = 'ready') =>
  upsertTranscript(
    index,
    {
      sourceId: 'rec:1',
      text,
      segments: [{ t: 3.2, text }],
      sampleStartSeconds: 0,
      sampleSeconds: 9,
      isPartial: false,
      transcribeBackend: 'whisper',
      transcribeModel: 'small',
      status,
      error: null,
    },
    { force: true },
  )

const words = (index: Database) => getTranscript(index, 'rec:1')?.text.split('\n')
/**
 * Plain strings get time 0; whole segments pass through unchanged, for lines with chords or a
 * time.
 */
const write = (index: Database, ...lines: (string | TranscriptSegment)[]) =>
  updateUserTranscript(
    index,
    'rec:1',
    lines.map((line) => (typeof line === 'string' ? { t: 0, text: line } : line)),
  )

test('what is heard goes below the typed words, and the next hearing takes its place', () => {
  const index = trackWithTypedWords()
  hear(index, 'la la')
  // The blank line takes the time of the first heard line, 3.2. The whole row counts as the
  // user's, although its last line is a machine's.
  expect(getTranscript(index, 'rec:1')).toMatchObject({
    segments: [...TYPED, { t: 3.2, text: '' }, { t: 3.2, text: 'la la' }],
    userEdited: true,
    transcribeBackend: 'user',
    originalText: '',
    speechKind: 'lyrics',
  })
  // Neither blank text nor a failure counts as a hearing, so "la la" stays.
  hear(index, ' \n')
  hear(index, '', 'failed')
  expect(words(index)).toEqual(['first', 'second', '', 'la la'])
  hear(index, 'la di da')
  expect(words(index)).toEqual(['first', 'second', '', 'la di da'])
})

test('typed words corrected before the first hearing stay as corrected', () => {
  const index = trackWithTypedWords()
  // Nothing has been heard yet, so all three lines count as typed, the added "third" too, and both
  // hearings keep them.
  write(index, 'first', 'second, better', 'third')
  // As when the user asks for a transcript.
  releaseUserWrittenTranscript(index, 'rec:1')
  hear(index, 'la')
  hear(index, 'la la')
  expect(words(index)).toEqual(['first', 'second, better', 'third', '', 'la la'])
})

test('typed words that the user cleared stay away, whatever is heard', () => {
  const index = trackWithTypedWords()
  // Clearing has to reach the typed words' own row as well, or the next hearing would bring
  // "first" and "second" back.
  withdrawTranscript(index, 'rec:1')
  hear(index, 'la')
  expect(words(index)).toEqual(['la'])
  withdrawTranscript(index, 'rec:1')
  hear(index, 'la la')
  expect(words(index)).toEqual(['la la'])

  // All was selected and deleted only to be typed anew.
  const other = trackWithTypedWords()
  withdrawTranscript(other, 'rec:1')
  // Written before the next hearing, "third" becomes the new typed part, and "la" goes below it.
  write(other, 'third')
  hear(other, 'la')
  expect(words(other)).toEqual(['third', '', 'la'])
})

test('words the user worked on after the first hearing are left alone until they are released', () => {
  const index = trackWithTypedWords()
  hear(index, 'la')
  // "love" instead of "la" makes the lower part the user's own work. Once released, it gives way
  // to "la la", while the typed lines above stay.
  write(index, 'first', 'second', '', 'love')
  hear(index, 'la la')
  expect(words(index)).toEqual(['first', 'second', '', 'love'])
  releaseUserWrittenTranscript(index, 'rec:1')
  hear(index, 'la la')
  expect(words(index)).toEqual(['first', 'second', '', 'la la'])

  write(index, 'first', 'second', '', 'love')
  releaseUserWrittenTranscript(index, 'rec:1')
  // While the new transcript is made.
  write(index, 'first', 'second', '', 'true love')
  // The edit made after the release protects the words again, so the transcript that arrives late
  // doesn't overwrite "true love".
  hear(index, 'la')
  expect(words(index)).toEqual(['first', 'second', '', 'true love'])
})

test('chords survive a new hearing, wherever the user put them', () => {
  const index = trackWithTypedWords()
  hear(index, 'la')
  const first = { t: 0, text: 'first', chords: 'Am' }
  // Chords over a typed line don't touch the heard part, so "la la" may still replace "la".
  write(index, first, 'second', '', 'la')
  hear(index, 'la la')
  expect(getTranscript(index, 'rec:1')?.segments[0]).toEqual(first)
  expect(words(index)).toEqual(['first', 'second', '', 'la la'])
  // The words equal what was heard, but the chords over them are the user's work: "other" would
  // take the G away and is therefore not stored.
  write(index, first, 'second', '', { t: 3.2, text: 'la la', chords: 'G' })
  hear(index, 'other')
  expect(words(index)).toEqual(['first', 'second', '', 'la la'])
})

test('chords over typed lines outlive a transcript that the user asked for', () => {
  const index = trackWithTypedWords()
  hear(index, 'la')
  const typed = { t: 0, text: 'first', chords: 'Am' }
  // Both the chords and "love" are the user's, but the release gives up only the part below the
  // blank line.
  write(index, typed, 'second', '', 'love')
  releaseUserWrittenTranscript(index, 'rec:1')
  hear(index, 'la la')
  expect(getTranscript(index, 'rec:1')?.segments[0]).toEqual(typed)
  expect(words(index)).toEqual(['first', 'second', '', 'la la'])
})

test('a hearing that cannot be stored leaves the words in place', () => {
  const index = trackWithTypedWords()
  // Makes the update of the typed words' row fail. The transcript has to stay unchanged with it,
  // or the two would no longer agree.
  index.exec("CREATE TRIGGER full BEFORE UPDATE ON typed_words BEGIN SELECT RAISE(ABORT, 'full'); END")
  expect(() => hear(index, 'la')).toThrow('full')
  expect(words(index)).toEqual(['first', 'second'])
})

test('the typed words’ own row', () => {
  const index = openTestIndex()
  // There is no row yet to hold the combined text, and none is created for it.
  setTypedCombinedText(index, 'a', 'nowhere to go')
  expect(getTypedWords(index, 'a')).toBeNull()
  setTypedWords(index, 'a', TYPED)
  setTypedCombinedText(index, 'a', 'all of it')
  // Replaces the lines alone and keeps the combined text.
  setTypedWords(index, 'a', [])
  expect(getTypedWords(index, 'a')).toEqual({ segments: [], combinedText: 'all of it' })
  // An index without this table reads as one without typed words instead of throwing.
  index.exec('DROP TABLE typed_words')
  expect(getTypedWords(index, 'a')).toBeNull()
  // With nothing heard there is no time to borrow, so the blank line gets 0.
  expect(appendedSegments(TYPED, [])).toEqual([...TYPED, { t: 0, text: '' }])
})

test('what is heard below typed words is cut into lines, the typed ones stay as they are', () => {
  const index = trackWithTypedWords()
  // The full stop in "Mr." would split this line if typed lines were cut up the way "One. Two" is.
  write(index, 'Mr. Jones and me')
  hear(index, 'One. Two')
  expect(words(index)).toEqual(['Mr. Jones and me', '', 'One.', 'Two'])
  withdrawTranscript(index, 'rec:1')
  hear(index, 'Three. Four')
  expect(words(index)).toEqual(['Three.', 'Four'])
})
