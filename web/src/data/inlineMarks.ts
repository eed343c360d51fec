import type { CharStyle } from '#shared/textMarks.ts'

/**
 * The words of setup and help may be **bold**, *italic* and <u>underlined</u>. A backslash makes plain text of a mark,
 * and so does a missing partner: whatever was typed can be seen.
 */

type Style = keyof CharStyle

const STYLES: readonly Style[] = ['bold', 'italic', 'underline']

/** Neighbouring characters of one style; a style that's off is absent. */
export interface HelpRun extends Partial<CharStyle> {
  text: string
}

interface InlineMark {
  mark: Style
  /** Only underlining has a mark to begin with and another to end with. */
  open?: boolean
  source: string
}

export type HelpInlineToken = { text: string } | InlineMark

const MARKS = new Map<string, Omit<InlineMark, 'source'>>([
  ['**', { mark: 'bold' }],
  ['*', { mark: 'italic' }],
  ['<u>', { mark: 'underline', open: true }],
  ['</u>', { mark: 'underline', open: false }],
])

export function tokens(text: string) {
  const found: HelpInlineToken[] = []
  let plain = ''
  for (const [piece, escaped] of text.matchAll(/\\([*\\<])|\*\*?|<\/?u>|[^\\*<]+|[\\<]/g)) {
    const mark = MARKS.get(piece)
    if (!mark) {
      plain += escaped ?? piece
      continue
    }
    if (plain) found.push({ text: plain })
    plain = ''
    found.push({ ...mark, source: piece })
  }
  if (plain) found.push({ text: plain })
  return found
}

export function pairedMarks(found: readonly HelpInlineToken[]) {
  const paired = new Set<HelpInlineToken>()
  const waiting: Partial<Record<Style, InlineMark>> = {}
  for (const token of found) {
    if ('text' in token) continue
    const partner = waiting[token.mark]
    if (partner && token.open !== true) {
      paired.add(partner).add(token)
      delete waiting[token.mark]
    } else if (!partner && token.open !== false) {
      waiting[token.mark] = token
    }
  }
  return paired
}

export function joinRuns(runs: readonly HelpRun[]) {
  const joined: HelpRun[] = []
  for (const run of runs) {
    if (!run.text) continue
    const last = joined.at(-1)
    if (last && STYLES.every((style) => Boolean(last[style]) === Boolean(run[style]))) {
      last.text += run.text
    } else {
      const styles = STYLES.filter((style) => run[style]).map((style) => [style, true])
      joined.push({ text: run.text, ...Object.fromEntries(styles) })
    }
  }
  return joined
}

export function helpRuns(text: string) {
  const found = tokens(text)
  const paired = pairedMarks(found)
  const runs: HelpRun[] = []
  const now: Partial<CharStyle> = {}
  for (const token of found) {
    if ('text' in token) runs.push({ ...now, text: token.text })
    else if (paired.has(token)) now[token.mark] = !now[token.mark]
    else runs.push({ ...now, text: token.source })
  }
  return joinRuns(runs)
}

export const wordsOf = (runs: readonly HelpRun[]) => runs.map((run) => run.text).join('')

/** The words alone. */
export const helpPlainText = (text: string) => wordsOf(helpRuns(text))

/** Reads back as exactly this text. */
export const escapeHelpInline = (text: string) => text.replace(/\\(?=[*\\<]|$)|\*|<(?=\/?u>)/g, '\\$&')

/** Reads back as exactly these runs. */
export function helpInlineText(runs: readonly HelpRun[]) {
  let text = ''
  let now: Partial<CharStyle> = {}
  const change = (next: Partial<CharStyle>) => {
    if (now.underline && !next.underline) text += '</u>'
    if (Boolean(now.bold) !== Boolean(next.bold)) text += '**'
    if (Boolean(now.italic) !== Boolean(next.italic)) text += '*'
    if (!now.underline && next.underline) text += '<u>'
    now = next
  }
  for (const run of joinRuns(runs)) {
    change(run)
    text += escapeHelpInline(run.text)
  }
  change({})
  return text
}

/** The same words and styles, written in the one way that `helpInlineText` has. */
export const normalizeHelpInline = (text: string) => helpInlineText(helpRuns(text))

/** The runs from one place of their words to another. */
export function cutRuns(runs: readonly HelpRun[], start: number, end: number) {
  let at = 0
  return joinRuns(
    runs.map((run) => {
      const from = at
      at += run.text.length
      return { ...run, text: run.text.slice(Math.max(0, start - from), Math.max(0, end - from)) }
    }),
  )
}

/** What stands before, between and after the matches of a global pattern, which may reach over several runs. */
export function splitRuns(runs: readonly HelpRun[], pattern: RegExp) {
  const words = wordsOf(runs)
  const parts: HelpRun[][] = []
  let from = 0
  for (const match of words.matchAll(pattern)) {
    parts.push(cutRuns(runs, from, match.index))
    from = match.index + match[0].length
  }
  return [...parts, cutRuns(runs, from, words.length)]
}

export function trimRuns(runs: readonly HelpRun[]) {
  const words = wordsOf(runs)
  return cutRuns(runs, words.length - words.trimStart().length, words.trimEnd().length)
}
