import { type CharStyle, charStyles, type Marks } from '../shared/textMarks.ts'

const TAB = '    '

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

export const escapeHtml = (text: string) => text.replace(/[&<>"]/g, (char) => ENTITIES[char] ?? char)

interface LineHtmlOptions {
  /** For chords, which are bold where no mark says otherwise. */
  baseBold?: boolean
  /**
   * Notes makes one space of several, and drops those that a line begins with. `runs` holds just these, `all` every
   * single one, for chords that have to stay over their syllable.
   */
  keepSpaces?: 'runs' | 'all'
}

const tagsOf = ({ bold, italic, underline }: CharStyle) =>
  `${bold ? 'b' : ''}${italic ? 'i' : ''}${underline ? 'u' : ''}`
const opened = (tags: string) => Array.from(tags, (tag) => `<${tag}>`).join('')
const closed = (tags: string) =>
  Array.from(tags, (tag) => `</${tag}>`)
    .toReversed()
    .join('')

/** The characters with their tags. A tab takes the style it has in the editor along to the spaces that replace it. */
function taggedChars(text: string, marks: Marks, baseBold: boolean) {
  const tags = charStyles(text, marks, baseBold).map(tagsOf)
  let offset = 0
  return Array.from(text).flatMap((char) => {
    const own = tags[offset] ?? ''
    offset += char.length
    return Array.from(char === '\t' ? TAB : char, (shown) => ({ char: shown, tags: own }))
  })
}

/** One line of words or chords, with no element around it. Notes keeps these tags and no others. */
export function styledLineHtml(
  text: string,
  marks?: Marks,
  { baseBold = false, keepSpaces }: LineHtmlOptions = {},
) {
  const chars = taggedChars(text, marks, baseBold)
  const isHeld = (at: number) =>
    keepSpaces === 'all' ||
    (keepSpaces === 'runs' && (at === 0 || chars[at - 1]?.char === ' ' || chars[at + 1]?.char === ' '))
  let html = ''
  let open = ''
  for (const [at, { char, tags }] of chars.entries()) {
    if (tags !== open) html += closed(open) + opened(tags)
    open = tags
    html += char === ' ' && isHeld(at) ? '&nbsp;' : escapeHtml(char)
  }
  return html + closed(open)
}
