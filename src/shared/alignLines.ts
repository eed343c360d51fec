/** How alike an edited line must be to an old one to have come from it. */
export const LINE_MATCH_THRESHOLD = 0.5

const wordsOf = (line: string) =>
  line
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\s']/gu, ' ')
    .replaceAll("'", '')
    .split(/\s+/)
    .filter(Boolean)

/**
 * The share of words that each line has in common with each of the others, from 0 to 1. Long takes have millions of such
 * pairs, so words are compared by their numbers.
 */
export function lineSimilarities(lines: readonly string[], others: readonly string[]) {
  const numbers = new Map<string, number>()
  const numbered = (line: string) =>
    wordsOf(line).map((word) => {
      const number = numbers.get(word) ?? numbers.size
      numbers.set(word, number)
      return number
    })
  const ofLines = lines.map(numbered)
  const ofOthers = others.map(numbered)
  const unpaired = new Int32Array(numbers.size)
  const count = (words: readonly number[], by: 1 | -1) => {
    for (const word of words) unpaired[word] = (unpaired[word] ?? 0) + by
  }
  return ofLines.map((words) => {
    count(words, 1)
    const shares = ofOthers.map((otherWords) => {
      let pairs = 0
      for (const word of otherWords) {
        const left = unpaired[word] ?? 0
        if (left > 0) pairs += 1
        unpaired[word] = left - 1
      }
      count(otherWords, 1)
      return pairs && (2 * pairs) / (words.length + otherWords.length)
    })
    count(words, -1)
    return shares
  })
}

/**
 * For each edited line the index of the old one that it came from, or -1. Both stay in their order, and the pairs are
 * as alike as they can be in all.
 */
export function alignLines(
  edited: readonly string[],
  old: readonly string[],
  scores = lineSimilarities(edited, old),
) {
  const pairScore = (i: number, j: number) => {
    const score = scores[i]?.[j] ?? 0
    return score < LINE_MATCH_THRESHOLD ? 0 : score
  }
  // The most that the lines from here on can come to.
  const best = [new Float64Array(old.length + 1)]
  for (let i = edited.length - 1; i >= 0; i--) {
    const [below] = best as [Float64Array]
    const row = new Float64Array(old.length + 1)
    let after = 0
    for (let j = old.length - 1; j >= 0; j--) {
      const score = pairScore(i, j)
      const paired = score && score + (below[j + 1] ?? 0)
      after = Math.max(paired, below[j] ?? 0, after)
      row[j] = after
    }
    best.unshift(row)
  }

  const bestFrom = (i: number, j: number) => best[i]?.[j] ?? 0
  const partners = edited.map(() => -1)
  for (let i = 0, j = 0; i < edited.length && j < old.length; ) {
    const score = pairScore(i, j)
    if (score && bestFrom(i, j) === score + bestFrom(i + 1, j + 1)) partners[i++] = j++
    else if (bestFrom(i, j) === bestFrom(i + 1, j)) i++
    else j++
  }
  return partners
}

/**
 * Pairs lines after an edit, which leaves most of a long song as it was: the lines before and after it are paired at once, and
 * only those between are left to `align`.
 */
export function alignEdited(
  edited: readonly string[],
  old: readonly string[],
  align: (edited: readonly string[], old: readonly string[]) => readonly number[] = alignLines,
) {
  const most = Math.min(edited.length, old.length)
  let before = 0
  while (before < most && edited[before] === old[before]) before++
  let after = 0
  while (after < most - before && edited.at(-1 - after) === old.at(-1 - after)) after++
  const between = align(edited.slice(before, edited.length - after), old.slice(before, old.length - after))
  return edited.map((_, at) => {
    if (at < before) return at
    if (at >= edited.length - after) return at + old.length - edited.length
    const partner = between[at - before] ?? -1
    return partner < 0 ? -1 : partner + before
  })
}
