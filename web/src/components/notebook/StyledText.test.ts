/*
 * Renders StyledText to static HTML and compares it letter by letter, so added spans or classes
 * fail too.
 */
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { StyledText } from './StyledText.tsx'

/**
 * Taken from the component, so the cases follow its props.
 */
type Props = Parameters<typeof StyledText>[0]

// Without marks there's no span, and React escapes the bracket. Of the bold chords, only the
// regular C needs a class.
test.each<[string, Props, string]>([
  ['words without marks', { text: 'a < b' }, 'a &lt; b'],
  [
    'marked words',
    { text: 'abc', marks: [{ start: 1, end: 2, style: 'bold' }] },
    '<span>a</span><span class="font-bold">b</span><span>c</span>',
  ],
  [
    'chords, which are bold and never slanted',
    {
      text: 'C G',
      marks: [
        { start: 0, end: 1, style: 'regular' },
        { start: 2, end: 3, style: 'italic' },
      ],
      baseBold: true,
    },
    '<span class="font-normal">C</span><span> </span><span>G</span>',
  ],
])('%s', (_what, props, html) => {
  expect(renderToStaticMarkup(createElement(StyledText, props))).toBe(html)
})
