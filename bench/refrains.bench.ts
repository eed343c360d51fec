/*
 * Times the search for refrains in made-up songs against merely normalizing their words. All songs
 * are made before the rounds, from a fixed seed, so both sides read the same texts in each run.
 */
import { cycle, pick, type Random, seededRandom } from '../scripts/sample-library/random.ts'
import { SONGS } from '../scripts/sample-library/songs.ts'
import { analyzeTranscriptRepetition } from '../src/title/refrain.ts'
import { normalizeForRepetition } from '../src/title/sungWords.ts'
import { fastestInTurns } from './inTurns.ts'

const TRANSCRIPTS = 5000
const VERSES = 4
const VERSE_LINES = 8
const LINE_WORDS = 7

/**
 * Words stay in as often as the sample songs use them, so frequent ones have more places in the
 * list.
 */
const vocabulary = SONGS.flatMap(({ lines }) => lines).flatMap((line) => line.split(' '))

/** Verses of words in any order, with the same song's lines between them. */
function makeSong(random: Random, at: number) {
  const line = () => Array.from({ length: LINE_WORDS }, () => pick(random, vocabulary)).join(' ')
  const verse = () => Array.from({ length: VERSE_LINES }, line)
  // The lines of one sample song follow each of the four verses, so they come back four times
  // among 32 lines of random words.
  return Array.from({ length: VERSES }, () => [...verse(), ...cycle(SONGS, at).lines])
    .flat()
    .join('\n')
}

export default [
  {
    name: `looking for the refrains of ${TRANSCRIPTS} transcripts`,
    limitName: 'reading their words',
    aim: 20,
    run: () => {
      const random = seededRandom(1, 1)
      const songs = Array.from({ length: TRANSCRIPTS }, (_, at) => makeSong(random, at))
      return fastestInTurns(3, {
        ours: () => {
          for (const text of songs) analyzeTranscriptRepetition({ text })
        },
        limit: () => {
          for (const text of songs) normalizeForRepetition(text)
        },
      })
    },
  },
]
