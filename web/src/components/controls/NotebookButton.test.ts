/*
 * Renders NotebookButton to static markup and compares the whole string, so that the order of the
 * attributes counts too: the props passed through come first, then type, class and the tip.
 */
import { type ComponentProps, createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { NotebookButton } from './NotebookButton.tsx'

// Each row holds a name, the props and the expected attributes. The 1500 is the default tipHideMs,
// which is written out only for a 'brief' tip.
test.each<[string, ComponentProps<typeof NotebookButton>, string]>([
  [
    "an icon's label is its tooltip, and not its native title",
    { size: 'icon', title: 'Keeper', 'aria-label': 'Keep this recording', tip: 'brief' },
    'aria-label="Keep this recording" type="button" class="nb-btn v-ghost size-icon" data-tip="Keeper" data-tip-hide="1500"',
  ],
  [
    'a disabled one tells why by the title that works there',
    { size: 'icon', title: 'No words yet', disabled: true },
    'disabled="" type="button" class="nb-btn v-ghost size-icon" data-tip="No words yet" title="No words yet"',
  ],
  [
    'a row has no tooltip, only the whole of its title',
    { variant: 'memo', title: 'A long name', className: 'open' },
    'type="button" class="nb-btn memo-row open" title="A long name"',
  ],
])('%s', (_what, props, attributes) => {
  expect(renderToStaticMarkup(createElement(NotebookButton, props))).toBe(`<button ${attributes}></button>`)
})
