import { linesOf } from '../shared/linesOf.ts'

/**
 * Notes names a note after its first line, so a note's text holds its title, too. It also tidies the spaces of that line:
 * titles are compared as Notes keeps them, or the app wouldn't know its own again.
 */
export const normalizeTitle = (title: string | null | undefined) => (title ?? '').replace(/\s+/g, ' ').trim()

export const sameTitle = (a: string | null | undefined, b: string | null | undefined) =>
  normalizeTitle(a) === normalizeTitle(b)

export const isBlank = (line: string) => !line.trim()

const titleKey = (title: string) => normalizeTitle(title).toLowerCase()

/** A line with chords over it isn't blank: a song may begin and end with some that nobody sings to. */
const isWritten = (line: unknown) => typeof line === 'string' && !isBlank(line)

/** The place of the first line below the title, which the text needn't have. */
export function findBody(
  lines: readonly string[],
  titles: readonly string[],
  chords: readonly unknown[] = [],
) {
  const writtenFrom = (start: number) => {
    const next = lines.findIndex((line, at) => at >= start && (isWritten(line) || isWritten(chords[at])))
    return next < 0 ? lines.length : next
  }
  const first = writtenFrom(0)
  const key = titleKey(lines[first] ?? '')
  return titles.some((title) => titleKey(title) === key) ? writtenFrom(first + 1) : first
}

/** The place after the last line that holds something. */
export const findEnd = (lines: readonly string[], chords: readonly unknown[] = []) =>
  lines.findLastIndex((line, at) => isWritten(line) || isWritten(chords[at])) + 1

export function bodyWithoutTitle(bodyText: string, titles: readonly string[]) {
  const lines = linesOf(bodyText)
  return lines.slice(findBody(lines, titles)).join('\n').trimEnd()
}

/** Names a note that Notes has no name for. */
export const titleFromBodyText = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trim())
    .find(Boolean) ?? null
