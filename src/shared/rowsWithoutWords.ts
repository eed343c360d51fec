interface Row {
  text: string
  chords?: string | undefined
}

export const hasWords = ({ text }: Pick<Row, 'text'>) => text.trim() !== ''
const hasChords = ({ chords }: Row) => Boolean(chords?.trim())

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
 * Whoever wrote the new lines may have seen no chords, and none of the blank lines either. Puts chords that stand over no words,
 * and `blankLines` if wanted, back between the lines where they stood. `sources` has the old line of each new one, or -1; it
 * counts those with words alone.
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
  return filled.flatMap((gap, at) => [...gap, ...written.slice(at, at + 1)])
}
