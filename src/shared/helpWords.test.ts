/*
 * Puts variants of one small set of help words through `checkHelpWords`. A refused variant is
 * wrong in one way, so its error tells which check caught it; an accepted one comes back as
 * `words`.
 */
import { expect, test } from 'vitest'
import { checkHelpWords, type HelpWords } from './helpWords.ts'

const SHIPPED: HelpWords = {
  pages: { notebook: { title: 'Notebook', intro: '' } },
  sections: {
    rows: {
      heading: 'Rows',
      body: ['One row a take.'],
      items: { star: { term: 'Star', text: 'Keeps it.' } },
    },
    empty: { heading: 'Nothing here' },
  },
}
const { pages, sections } = SHIPPED

/**
 * Copies instead of changing `SHIPPED`, which is also what the variants are compared with.
 */
const withRows = (fields: object) => ({
  pages,
  sections: { ...sections, rows: { ...sections.rows, ...fields } },
})
const withItem = (fields: object) => withRows({ items: { star: { term: 'Star', text: '', ...fields } } })

test('entries may be added, removed and put in another order', () => {
  // Only the keys of pages and sections must match the shipped ones; those of items are free.
  const more = { b: { term: 'B', text: '', more: ['b'] }, a: { term: 'A', text: '' } }
  for (const items of [{}, more]) {
    const words = withRows({ items })
    expect(checkHelpWords(words, SHIPPED)).toEqual({ ok: true, words })
  }
})

// 70 strings of 4000 characters make 280,000, over the total of 262,144, though each is within its
// own limit. The key 'empty\nrows' must not pass for the two keys 'empty' and 'rows'.
test.each([
  [[], 'not help in schema 1'],
  [{ ...SHIPPED, more: 1 }, 'not help in schema 1'],
  [withRows({ body: Array(70).fill('x'.repeat(4000)) }), 'too large'],
  [{ pages }, 'no pages or sections'],
  [{ pages: { ...pages, more: pages.notebook }, sections }, 'not this version’s pages'],
  [{ pages, sections: { rows: sections.rows } }, 'not this version’s sections'],
  [{ pages, sections: { 'empty\nrows': sections.rows } }, 'not this version’s sections'],
  [{ pages: { notebook: { ...pages.notebook, more: '' } }, sections }, 'page notebook is not text'],
  [{ pages: { notebook: { title: 'x'.repeat(4001), intro: '' } }, sections }, 'page notebook is not text'],
  [withRows({ heading: 1 }), 'section rows is not text'],
  [withRows({ body: 'text' }), 'section rows body is not text'],
  [withRows({ items: [] }), 'section rows items are not entries'],
  [withItem({ text: null }), 'entry rows/star is not text'],
  [withItem({ more: 'text' }), 'entry rows/star is not text'],
])('words that are wrong in one way are refused for it (%#)', (words, error) => {
  expect(checkHelpWords(words, SHIPPED)).toEqual({ ok: false, error })
})

// Null skips the comparison of keys, but the form is still checked.
test('without the shipped help any pages and sections will do', () => {
  expect(checkHelpWords({ pages: {}, sections: { other: { heading: 'Other' } } }, null).ok).toBe(true)
})
