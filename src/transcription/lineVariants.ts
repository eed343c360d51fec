import { plainWords } from './plainWords.ts'
import { textLines } from './textLines.ts'

/** Sung before a line as often as not, so they don't make it another line. */
export const LEADING_LOOP_FILLER: ReadonlySet<string> = new Set(
  'and but or so then well now just oh ooh yeah yea hey la na mm mmm hmm uh um ah ha'.split(' '),
)

function wordsOf(line: string) {
  const words = plainWords(line)
  const first = words.findIndex((word) => !LEADING_LOOP_FILLER.has(word))
  return words.slice(first < 0 ? -1 : first)
}

interface Line {
  wordCount: number
  /** With a space on each side of every word, so that only whole words are found in it. */
  text: string
}

/** One is the other with a few words more, at most as many again. */
function areVariants(one: Line, other: Line) {
  const [shorter, longer] = one.wordCount <= other.wordCount ? [one, other] : [other, one]
  return shorter.wordCount * 2 >= longer.wordCount && longer.text.includes(shorter.text)
}

/** How many different things a text says, when a line and its variants, and theirs, are one. */
export function contentFamilyCount(text: string) {
  const lines = textLines(text)
    .map(wordsOf)
    .filter((words) => words.length > 0)
    .map((words): Line => ({ wordCount: words.length, text: ` ${words.join(' ')} ` }))
  const distinct = new Map(lines.map((line) => [line.text, line]))
  let families: Line[][] = []
  for (const line of distinct.values()) {
    const related = families.filter((family) => family.some((member) => areVariants(member, line)))
    families = [...families.filter((family) => !related.includes(family)), [line, ...related.flat()]]
  }
  return families.length
}
