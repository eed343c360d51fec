import { addToList } from '../shared/addToList.ts'

const ALIKE = 0.8

/**
 * Lines that share so many words have one in common among the first few of each, sorted by how rare they are. So a line
 * need only be compared with those that share one of these, or a long note would take minutes.
 */
const tellingWords = (words: readonly string[]) => words.slice(0, Math.floor(words.length / 5) + 1)

function areAlike(a: ReadonlySet<string>, b: ReadonlySet<string>) {
  let shared = 0
  for (const word of a) if (b.has(word)) shared++
  return shared / Math.max(a.size, b.size) >= ALIKE
}

/** How many of the normalised lines say, almost word for word, what another one says. Single words don't count. */
export function repeatedLineShare(lines: readonly string[]) {
  if (!lines.length) return 0
  const sets = lines.map((line) => new Set(line.split(' '))).filter((words) => words.size > 1)
  const uses = new Map<string, number>()
  for (const words of sets) for (const word of words) uses.set(word, (uses.get(word) ?? 0) + 1)
  const ranks = new Map([...uses].sort(([, a], [, b]) => a - b).map(([word], rank) => [word, rank]))
  const rank = (word: string) => ranks.get(word) ?? 0

  const partners = new Map<string, Set<string>[]>()
  const telling = sets.map((words) => tellingWords([...words].sort((a, b) => rank(a) - rank(b))))
  for (const [at, words] of sets.entries()) {
    for (const word of telling[at] ?? []) addToList(partners, word, words)
  }
  const repeated = sets.filter((words, at) =>
    telling[at]?.some((word) =>
      partners.get(word)?.some((other) => other !== words && areAlike(words, other)),
    ),
  )
  return repeated.length / lines.length
}
