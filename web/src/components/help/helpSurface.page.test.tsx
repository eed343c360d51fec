import '../../styles/index.css'
import './helpPageEditor.css'
import { expect, onTestFinished, test } from 'vitest'
import { helpRuns } from '../../data/inlineMarks.ts'
import { blockText, type HelpPageBlock } from './helpPageBlocks.ts'
import { readHelpBlocks, renderHelpBlocks } from './helpSurface.ts'

function surfaceWith(html = '') {
  const surface = document.body.appendChild(document.createElement('div'))
  surface.className = 'help-page'
  surface.innerHTML = html
  onTestFinished(() => surface.remove())
  return surface
}

test('what was written is read again, its styles and line breaks too', () => {
  const texts = ['', 'plain', ' ends ', '**a\nb**', 'x\n\ny\n', '***a*b**<u>c*d*</u>', '\n', '\\*\\*&lt;<i>']
  const blocks = (['title', 'heading', 'term', 'paragraph'] as const).flatMap((kind) =>
    texts.map((text): HelpPageBlock => {
      const hasId = kind === 'heading' || kind === 'term'
      return { kind, runs: helpRuns(text), ...(hasId && { id: 'constructor' }) }
    }),
  )
  const surface = surfaceWith()
  renderHelpBlocks(surface, blocks)
  expect(readHelpBlocks(surface)).toEqual(blocks)
})

test.each<[string, string, string[]]>([
  [
    'words outside of any block',
    'a<b>b</b><h2>c</h2>d<br>e',
    ['paragraph a**b**', 'heading c', 'paragraph d\ne'],
  ],
  ['blocks in a block', '<div>a<p>b</p>c</div>', ['paragraph a', 'paragraph b', 'paragraph c']],
  ['other blocks than ours', '<h4>a</h4><ul><li>b</li></ul>', ['paragraph a', 'paragraph b']],
  ['an empty line', '<p><br></p><p>\u200b</p>', ['paragraph ', 'paragraph ']],
  [
    'looks, whatever they come from',
    '<p><span style="font-weight: 700">a</span><b style="font-weight: 500">b</b><u><i>c</i></u></p>',
    ['paragraph **a**b*<u>c</u>*'],
  ],
])('%s', (_what, html, expected) => {
  const read = readHelpBlocks(surfaceWith(html))
  expect(read.map((block) => `${block.kind} ${blockText(block)}`)).toEqual(expected)
})
