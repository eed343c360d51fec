import { LINK, PLACEHOLDER } from '../shared/setupPage.ts'

// What any edited text of setup must keep, or the window can't show it. Each check answers what is wrong, or null.

export const placeholdersIn = (text: string) => (text.match(PLACEHOLDER) ?? []).sort()

export const lengthProblem = (text: string, maxChars: number) =>
  text.length > maxChars ? `It can’t be longer than ${maxChars} characters` : null

export function placeholdersProblem(shipped: string, text: string) {
  const needed = placeholdersIn(shipped).join(' ')
  if (placeholdersIn(text).join(' ') === needed) return null
  return needed ? `Keep its placeholders as they are: ${needed}` : 'It can’t have {placeholders}'
}

const countLinks = (lines: readonly string[]) => lines.flatMap((line) => line.match(LINK) ?? []).length

/** By lines, since each is shown by itself: a link that goes on in the next one would be none. */
export function linksAndMarksProblem(shippedLines: readonly string[], lines: readonly string[]) {
  const count = countLinks(shippedLines)
  const hasLooseBracket = lines.some((line) => /[[\]]/.test(line.replace(LINK, '')))
  if (countLinks(lines) !== count || hasLooseBracket) {
    return `Keep its ${count} ${count === 1 ? 'link' : 'links'} in [brackets]`
  }
  const tags = lines.join('\n').match(/<\/?[a-z][^>]*>/gi) ?? []
  return tags.every((tag) => /^<\/?u>$/i.test(tag)) ? null : 'Only bold, italic and underline'
}
