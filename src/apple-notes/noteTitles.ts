import { linesOf } from '../shared/lines.ts'

/**
 * Notes names a note after its first line, so a note's text holds its title, too. It also tidies the spaces of that line:
 * titles are compared as Notes keeps them, or the app wouldn't know its own again.
 */
export const normalizeTitle = (title: string | null | undefined) => (title ?? '').replace(/\s+/g, ' ').trim()

export const sameTitle = (a: string | null | undefined, b: string | null | undefined) =>
  normalizeTitle(a) === normalizeTitle(b)

export const isBlank = (line: string) => !line.trim()

const titleKey = (title: string) => normalizeTitle(title).toLowerCase()

/** The place of the first line below the title, which the text needn't have. */
export function findBody(lines: readonly string[], titles: readonly string[]) {
  const writtenFrom = (start: number) => {
    const skipped = lines.slice(start).findIndex((line) => !isBlank(line))
    return skipped < 0 ? lines.length : start + skipped
  }
  const first = writtenFrom(0)
  const key = titleKey(lines[first] ?? '')
  return titles.some((title) => titleKey(title) === key) ? writtenFrom(first + 1) : first
}

/** The place after the last line that holds something. A song may end with chords that nobody sings to. */
export const findEnd = (lines: readonly string[], chords?: readonly (string | null)[]) =>
  lines.findLastIndex((line, at) => !isBlank(line) || !isBlank(chords?.[at] ?? '')) + 1

export function bodyWithoutTitle(bodyText: string, titles: readonly string[]) {
  const lines = linesOf(bodyText)
  return lines.slice(findBody(lines, titles)).join('\n').trimEnd()
}

/** The text of a note as Notes shows it under that title. */
export const mirrorBodyText = (title: string, body: string) => (body ? `${title}\n${body}` : title)
