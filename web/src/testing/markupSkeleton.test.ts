/*
 * Pins down which differences between two pieces of markup count: wrappers, classes and ids don't,
 * a moved bold mark does.
 */
import { expect, test } from 'vitest'
import { markupSkeleton } from './markupSkeleton.ts'

test('only words, their marks and their lines are told from markup', () => {
  const plain = '<h3>Sing</h3><p>a <strong>loud</strong><br>line &lt;u&gt;</p>'
  const styled =
    '<section class="x"><h3 id="h">\n Sing</h3><div><p class="y"><span>a</span> <strong class="z">loud</strong><br/>line &lt;u&gt;</p></div></section>'
  expect(markupSkeleton(styled)).toBe('Sing\na <strong>loud</strong>\nline &lt;u&gt;')
  expect(markupSkeleton(plain)).toBe(markupSkeleton(styled))
  // The words and lines stay the same, but bold now starts before the "a", so the skeletons must
  // differ.
  expect(markupSkeleton(plain.replace('a <strong>', '<strong>a '))).not.toBe(markupSkeleton(plain))
})
