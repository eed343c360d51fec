/** Knows the words of scripts that put no spaces between them, too. */
export const wordSegmenter = new Intl.Segmenter(undefined, { granularity: 'word' })

const SCRIPTS = ['Han', 'Hiragana', 'Katakana', 'Thai', 'Lao', 'Khmer', 'Myanmar']
const UNSPACED = new RegExp(`[${SCRIPTS.map((script) => `\\p{Script=${script}}`).join('')}]`, 'u')
const OPENED = /[\p{Ps}\p{Pi}]$/u

/** The text with spaces between all its words, also where its language writes none. */
export function spaceWords(text: string) {
  if (!UNSPACED.test(text)) return text
  return text.replace(/\S+/g, (piece) => {
    if (!UNSPACED.test(piece)) return piece
    let spaced = ''
    for (const { segment, isWordLike } of wordSegmenter.segment(piece)) {
      // Signs stay at the word that they belong to.
      spaced += isWordLike && spaced && !OPENED.test(spaced) ? ` ${segment}` : segment
    }
    return spaced
  })
}

/** The words of a text, with the signs around them. */
export const wordsOf = (text: string) => spaceWords(text).split(/\s+/).filter(Boolean)
