const QUOTED_LINE = /^["“]([^"“”]+)["”]$/

/** The line without the quotes around it. One with more quotes inside stays, so that none is left on its own. */
export const stripWrappingQuotes = (line: string) => QUOTED_LINE.exec(line.trim())?.[1]?.trim() || line

export const isWrappedInQuotes = (line: string) => stripWrappingQuotes(line) !== line

/**
 * Speech models put sung lines in quotes. When most lines are quoted that was the model; a single quoted line is the
 * songwriter's own.
 */
export function stripMajorityWrappingQuotes(lines: readonly string[]) {
  const written = lines.filter((line) => line.trim())
  const wrapped = written.filter(isWrappedInQuotes)
  return wrapped.length * 2 > written.length ? lines.map(stripWrappingQuotes) : [...lines]
}
