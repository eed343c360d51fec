import { between, cycle, pick, type Random, seededRandom } from '../scripts/sample-library/random.ts'
import { FUNCTION_WORDS } from '../src/grouping/functionWords.ts'

const TAKES_A_SONG = 6
const VOCABULARY = 8000
const SYLLABLES = ['ba', 'do', 'fi', 'ga', 'ke', 'lo', 'ma', 'ni', 'pe', 'ro', 'sa', 'ti', 'vo', 'wen']

/** As in any language a few words are in every line, and most are rare. */
function makeVocabulary(random: Random) {
  const words = new Set(FUNCTION_WORDS)
  while (words.size < VOCABULARY) {
    words.add(Array.from({ length: 2 + Math.floor(3 * random()) }, () => pick(random, SYLLABLES)).join(''))
  }
  const list = [...words]
  return () => cycle(list, Math.floor(VOCABULARY ** random()) - 1)
}

/**
 * The words of that many takes, line by line: each has a part of a song, which no two takes sing, and no machine hears,
 * quite the same.
 */
export function makeSungTakes(count: number) {
  const random = seededRandom(1, 1)
  const word = makeVocabulary(random)
  const lines = (length: number) =>
    Array.from({ length }, () => Array.from({ length: 5 + Math.floor(5 * random()) }, word))
  const songs = Array.from({ length: Math.ceil(count / TAKES_A_SONG) }, () => {
    const chorus = lines(4)
    return [...lines(6), ...chorus, ...lines(6), ...chorus, ...lines(6), ...chorus]
  })
  return Array.from({ length: count }, (_, take) => {
    const song = cycle(songs, take)
    const first = Math.floor(between(random, 0, song.length / 2))
    const sung = song.slice(first, first + Math.ceil(between(random, song.length / 3, song.length)))
    return sung.map((line) => line.map((heard) => (random() < 0.08 ? word() : heard)).join(' '))
  })
}
