/*
 * Renders setup pages in a real browser document and checks their markup, classes and layout. Most
 * tests parse lines of page text, draw the blocks with one made-up control and compare what stands
 * in `main`; the last goes through EditablePage and the words in force. The stylesheet is loaded
 * because one test measures real distances.
 */
import '../../styles/index.css'
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { parseWelcomePage } from '#shared/setupPage.ts'
import { SETUP_WORDS, withSetupText } from '../../data/setupWords.ts'
import { SetupWordsInForce } from '../../state/setupWordsInForce.ts'
import { EditablePage } from './EditablePage.tsx'
import { MarkedText } from './MarkedText.tsx'
import { type PageLook, renderPageLines, renderSetupPage } from './renderSetupPage.tsx'

async function show(what: ReactNode) {
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  onTestFinished(() => {
    root.unmount()
    place.remove()
  })
  root.render(<main>{what}</main>)
  // React may render after `render` has returned, so the element is waited for before anyone reads
  // it.
  await expect.poll(() => place.querySelector('main')).not.toBeNull()
  return place.querySelector('main') as HTMLElement
}

/**
 * There is no `underHeading`, so a text right under a heading falls back to `paragraph`, even
 * after a control.
 */
const look: PageLook = {
  paragraph: 'plain',
  heading: 'head',
  headingId: 'first-heading',
  afterControl: 'after',
  fenced: { blocked: 'urgent' },
}

/**
 * The parser takes the first line as the page's title, hence the 'Title' put in front. The button
 * prints the words and `isFirst` that it was given.
 */
const draw = (lines: string[], shown: string[] = []) =>
  show(
    renderSetupPage(parseWelcomePage(['Title', ...lines].join('\n')).blocks, {
      controls: { access: (words, isFirst) => <button type="button">{`${words} ${isFirst}`}</button> },
      look,
      shown,
    }),
  )

/** The words of each element, with the one class that tells its part. */
const looks = (place: HTMLElement) =>
  Array.from(place.children, (element) => {
    const known =
      ['plain', 'head', 'after', 'urgent'].find((name) => element.classList.contains(name)) ?? 'other'
    return `${known}: ${element.textContent}`
  })

// The first line uses up one link, so the second starts with the next. None is left for [us],
// which shows its bare word, and the bold marks around it stay as typed.
test('links stand in their places, with the styles around them', async () => {
  const link = (words: string) => <a href="#there">{words}</a>
  const place = await show(
    renderPageLines(['**See** [Terms] and', '[Privacy], *not* **[us]**'], 'loud', [link, link]),
  )
  expect(place.innerHTML).toBe(
    '<strong class="loud">See</strong> <a href="#there">Terms</a> and<br>' +
      '<a href="#there">Privacy</a>, <em>not</em> **us**',
  )
})

test('a link that leads nowhere shows its words', async () => {
  const place = await show(<MarkedText text="***<u>Ask</u>*** [us]" />)
  expect(place.innerHTML).toBe('<strong><em><u>Ask</u></em></strong> us')
})

// The unknown marker draws nothing but still counts as a control, which makes 'd' look 'after'.
// 'e' is plain again because its place under a heading goes before that. Just the first heading
// gets the id.
test('each text of a page looks as its place asks', async () => {
  const page = ['a', '## One', 'b', '', 'c', '[[unknown]]', '', 'd', '## Two', 'e', '[[access]] now']
  const place = await draw(page)
  expect(looks(place)).toEqual([
    'plain: a',
    'head: One',
    'plain: b',
    'plain: c',
    'after: d',
    'head: Two',
    'plain: e',
    'other: now false',
  ])
  expect(Array.from(place.querySelectorAll('h2'), ({ id }) => id)).toEqual(['first-heading', ''])
})

// A hidden fence leaves nothing behind, so the control comes first when no state is shown. In
// 'ask' the extra blank line draws a spacer even at the top, and 'a' is plain as `fenced` has no
// look for that name.
test('a state shows only when the page is in it', async () => {
  const page = [':::ask', '', '', 'a', ':::', ':::blocked', 'b', ':::', '[[access]]']
  expect(looks(await draw(page, ['blocked']))).toEqual(['urgent: b', 'other:  false'])
  expect(looks(await draw(page))).toEqual(['other:  true'])
  expect(looks(await draw(page, ['ask']))).toEqual(['other: ', 'plain: a', 'other:  false'])
})

test('further blank lines stand as space above a text, and a first text has none of its own', async () => {
  const place = await draw(['a', '', '', '', 'b'])
  const [first, space, second] = Array.from(place.children, (element) => element.getBoundingClientRect())
  expect(first?.top).toBe(place.getBoundingClientRect().top)
  // One of the three blank lines parts the paragraphs; the other two make a gap of 2 × 1.5em =
  // 3em, at 13 pixels each.
  expect(space?.height).toBe(3 * 13)
  // The text's own margin comes on top of the spacer. Infinity makes the check fail if the spacer
  // is missing.
  expect(second?.top).toBeGreaterThan(space?.bottom ?? Number.POSITIVE_INFINITY)
})

test('a page shows an edited copy of its words where there is one', async () => {
  const terms = vi.fn(() => null)
  const edited = withSetupText(SETUP_WORDS, 'name', 'page', 'Terms\n[[terms]] Yes\nand yes')
  await show(
    <SetupWordsInForce value={edited}>
      <EditablePage section="name" controls={{ terms }} look={look} />
    </SetupWordsInForce>,
  )
  // The title isn't drawn as a block, so the control is first. Its words run on over the second
  // line.
  expect(terms).toHaveBeenCalledWith(['Yes', 'and yes'], true)
})
