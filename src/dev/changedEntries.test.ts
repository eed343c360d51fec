/*
 * Edits a copy of a small help text in several ways and checks how many entries count as changed.
 */
import { expect, test } from 'vitest'
import type { HelpWords } from '../shared/helpWords.ts'
import { changedEntries } from './changedEntries.ts'

const entry = (term: string) => ({ term, text: '' })

const SHIPPED: HelpWords = {
  pages: { notebook: { title: 'Notebook', intro: '' }, setup: { title: 'Setup', intro: '' } },
  sections: { list: { heading: 'List', items: { a: entry('A'), b: entry('B'), c: entry('C') } } },
}

test.each<[string, number, (words: HelpWords) => void]>([
  ['nothing', 0, () => {}],
  ["a page's intro", 1, ({ pages }) => Object.assign(pages.setup ?? {}, { intro: 'New' })],
  [
    'a heading and the paragraphs below',
    1,
    ({ sections }) => {
      // Heading and body are both the section's own words, which are compared as one piece, so two
      // changes count as 1.
      Object.assign(sections.list ?? {}, { heading: 'New', body: ['New'] })
    },
  ],
  [
    'the order of the entries',
    1,
    ({ sections }) => {
      // Each entry still equals the one under its key, so the new order alone counts.
      Object.assign(sections.list ?? {}, { items: { c: entry('C'), a: entry('A'), b: entry('B') } })
    },
  ],
  [
    'the order, and one of the entries',
    2,
    ({ sections }) => {
      Object.assign(sections.list ?? {}, { items: { c: entry('C'), a: entry('New'), b: entry('B') } })
    },
  ],
  [
    'one entry for another',
    2,
    ({ sections }) => {
      // One entry gone and one added make 2; the order isn't counted, as the keys differ.
      // `constructor` is a key that plain objects inherit: the inherited function turns into
      // undefined as JSON, so the entry still counts as new.
      Object.assign(sections.list ?? {}, { items: { a: entry('A'), b: entry('B'), constructor: entry('C') } })
    },
  ],
  ['a section with its three entries, gone', 4, ({ sections }) => delete sections.list],
])('whoever edits %s changes %i', (_what, count, edit) => {
  // The cases share SHIPPED, so each edits its own clone.
  const edited = structuredClone(SHIPPED)
  edit(edited)
  // Counted both ways, so adding weighs as much as removing: the missing section gives 1 for its
  // heading and 3 for its entries.
  expect([changedEntries(edited, SHIPPED), changedEntries(SHIPPED, edited)]).toEqual([count, count])
})
