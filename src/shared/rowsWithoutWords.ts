interface Row {
  text: string
  chords?: string | undefined
}

export const hasWords = ({ text }: Pick<Row, 'text'>) => text.trim() !== ''
const hasChords = ({ chords }: Row) => Boolean(chords?.trim())

/** Blank lines part the verses. Those around them all part nothing. */
export function withoutBlankEnds<Line extends Row>(lines: readonly Line[]) {
  const isWritten = (line: Line) => hasWords(line) || hasChords(line)
  return lines.slice(lines.findIndex(isWritten), lines.findLastIndex(isWritten) + 1)
}

/** What stands before the first line that has words, and after each of them. */
function gapsOf<Line extends Row>(lines: readonly Line[]) {
  const gaps: Line[][] = [[]]
  for (const line of lines) {
    if (hasWords(line)) gaps.push([])
    else gaps.at(-1)?.push(line)
  }
  return gaps
}

/**
 * The gap that was left for a row: who writes on from a line, or leads up to one, puts new lines between it and the row, which
 * looks like any blank line to them. `sources` has -1 for those.
 */
function gapWithRoom(gaps: readonly (readonly unknown[])[], sources: readonly number[], at: number) {
  let after = at
  while (!gaps[after]?.length && sources[after] === -1) after++
  let before = at
  while (!gaps[before]?.length && sources[before - 1] === -1) before--
  return [after, before].find((place) => gaps[place]?.length) ?? at
}

/**
 * Puts chords that stand over no words, and `blankLines` if wanted, back between the lines where they stood: the new lines
 * may have been written where none of these can be seen. `sources` has the old line of each new one, or -1; it counts those
 * with words alone.
 */
export function putRowsBack<Line extends Row>(
  lines: readonly Line[],
  old: readonly Line[],
  sources: readonly number[],
  { blankLines = false } = {},
) {
  const gaps = gapsOf(lines)
  const rows = gaps.map((): { row: Line; place: number }[] => [])
  let at = 0
  for (const [oldAt, gap] of gapsOf(old).entries()) {
    // Below the line that it followed, else above the one that came next.
    const above = oldAt > 0 ? sources.indexOf(oldAt - 1) : -1
    const below = sources.indexOf(oldAt)
    if (above >= 0) at = above + 1
    else if (below >= 0) at = below
    at = gapWithRoom(gaps, sources, at)
    // Of a verse that is gone, no second gap stays.
    const isWanted = blankLines && !rows[at]?.length ? () => true : hasChords
    for (const [place, row] of gap.entries()) if (isWanted(row)) rows[at]?.push({ row, place })
  }
  const filled = gaps.map((gap, at) => {
    const wanted = rows[at] ?? []
    const result = [...gap]
    let next = 0
    for (const [index, { row, place }] of wanted.entries()) {
      next = Math.max(next, Math.min(place, gap.length - wanted.length + index))
      result[next] = { ...result[next], ...row }
      next++
    }
    return result
  })
  const written = lines.filter(hasWords)
  return withoutBlankEnds(filled.flatMap((gap, at) => [...gap, ...written.slice(at, at + 1)]))
}
