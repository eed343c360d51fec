import { normalizedLine, textLines } from './textLines.ts'

export const MAX_CONSECUTIVE_REPEAT_LINES = 2

function withoutLongRuns<Item>(items: readonly Item[], lineOf: (item: Item) => string) {
  let previous: string | undefined
  let run = 0
  return items.filter((item) => {
    const line = normalizedLine(lineOf(item))
    run = line === previous ? run + 1 : 1
    previous = line
    return run <= MAX_CONSECUTIVE_REPEAT_LINES
  })
}

/** Speech models get stuck on a line. Two in a row may have been sung. */
export const collapseRepeatedLines = (text: string) =>
  withoutLongRuns(textLines(text), (line) => line).join('\n')

/** Shortens long runs of one timed line. A blank one may be a verse break, so it counts as a line. */
export const collapseRepeatedSegments = <Segment extends { text?: string }>(segments: readonly Segment[]) =>
  withoutLongRuns(segments, ({ text = '' }) => text)
