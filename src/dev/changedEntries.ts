import type { HelpWords } from '../shared/helpWords.ts'

const differs = (one: unknown, other: unknown) => JSON.stringify(one) !== JSON.stringify(other)

const keysOfBoth = (one: object, other: object) => new Set([...Object.keys(one), ...Object.keys(other)])

function countDiffering(one: Record<string, unknown>, other: Record<string, unknown>) {
  return [...keysOfBoth(one, other)].filter((key) => differs(one[key], other[key])).length
}

function isReordered(one: object, other: object) {
  const keys = Object.keys(one)
  const others = Object.keys(other)
  return differs(keys, others) && !differs(keys.sort(), others.sort())
}

/** How many entries of help the edits change, add or take away. A page's own words count as one, and so do a section's. */
export function changedEntries(edited: HelpWords, shipped: HelpWords) {
  let changed = countDiffering(edited.pages, shipped.pages)
  for (const id of keysOfBoth(edited.sections, shipped.sections)) {
    const { items = {}, ...own } = edited.sections[id] ?? {}
    const { items: itemsBefore = {}, ...ownBefore } = shipped.sections[id] ?? {}
    changed += Number(differs(own, ownBefore))
    changed += countDiffering(items, itemsBefore)
    changed += Number(isReordered(items, itemsBefore))
  }
  return changed
}
