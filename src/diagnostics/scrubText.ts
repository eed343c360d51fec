import { cutWithEllipsis } from '../shared/cutText.ts'

const LONGEST_TEXT = 500

/**
 * Titles stand in quotes, and so do the paths in the system's own errors. A path may hold any quote, so it ends where such an
 * error goes on; of other texts an apostrophe is no end.
 */
function quoted(open: string, close: string, isApostrophe: boolean) {
  const before = isApostrophe ? '(?<![A-Za-z])' : ''
  const after = isApostrophe ? '(?![A-Za-z0-9])' : ''
  const path = `(?=[/~]).*?${close}(?= -> |$)`
  const text = `(?:(?!${close}${after}).)*${close}${after}`
  return new RegExp(`${before}${open}(?:${path}|${text})`, 'gm')
}

const QUOTED = [
  quoted('"', '"', false),
  quoted("'", "'", true),
  quoted('“', '”', false),
  quoted('‘', '’', true),
]
const URL_TEXT = /\bhttps?:\/\/[^\s"'<>]+/g
const EMAIL = /[^\s@"'<>]+@[^\s@"'<>]+\.[A-Za-z]{2,}/g
/** The first kind also begins with what is left of another user's home whose name begins like this one's. */
const PATH =
  /(?:~[^\s/]*|\/(?:Users|Volumes|private|var|tmp|Library|Applications|System|opt))\/.*?(?=: |"|$)/gm
/** Also one that was cut off. */
const UUID = /\b[\da-f]{8}-[\da-f]{4}(?:-[\da-f]{1,4})?(?:-[\da-f]{1,4})?(?:-[\da-f]{1,12})?\b/gi
const SOURCE_ID = /\b(?:snip|mac|ios|note|loose):[\w-]+/g

const originOf = (url: string) => (URL.canParse(url) ? `${new URL(url).origin}/…` : '<url>')

/** A text without what tells whose it is: titles, file names, addresses and ids. */
export function scrubText(text: string, home: string) {
  let scrubbed = home.length > 1 ? text.replaceAll(home, '~') : text
  for (const quotes of QUOTED) scrubbed = scrubbed.replace(quotes, '"…"')
  scrubbed = scrubbed
    .replace(URL_TEXT, originOf)
    .replace(EMAIL, '<email>')
    .replace(PATH, '<path>')
    .replace(UUID, '<id>')
    .replace(SOURCE_ID, '<id>')
  return cutWithEllipsis(scrubbed, LONGEST_TEXT)
}
