/*
 * Drives the help editor in a browser window, by keys, clicks and window events, against a made-up
 * server. Most tests open it with openEditor, put the caret somewhere with pointAt, and then
 * compare the blocks on screen, or the pages posted to the server, with HELP_WORDS. Drafts live in
 * localStorage, which outlasts a test, so openEditor clears them first.
 */
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { HelpPageWords } from '#shared/helpEditing.ts'
import { HELP_WORDS } from '../../data/help.ts'
import { helpPlainText } from '../../data/inlineMarks.ts'
import { SETTINGS_EVENT, sayOnWindow, TOGGLE_HELP_EVENT } from '../../data/windowEvents.ts'
import { madeUpServer } from '../../testing/madeUpServer.ts'
import { markupSkeleton } from '../../testing/markupSkeleton.ts'
import { openWindow, showWindow } from '../../testing/openWindow.tsx'

/**
 * Locators look anew whenever they are used, so they can be made before there is a window.
 */
const help = page.getByRole('region', { name: 'Help', exact: true })
const surface = page.getByRole('textbox', { name: 'Help page' })
const button = (name: string | RegExp) => help.getByRole('button', { name, exact: true })
const alert = help.getByRole('alert')

const ODD = 'Odd: \\ \\* *** ** <u> </u> <b> & “–” 🎸 {keepers}'

/** Help on the Mac of somebody who may edit it, and left no draft. */
async function openEditor() {
  for (const key of Object.keys(localStorage)) if (/helpDraft/.test(key)) localStorage.removeItem(key)
  const { server } = await openWindow()
  // A copy, so that nothing done to the reply can alter what the tests compare with.
  server.replies['GET dev/help-text'] = structuredClone(HELP_WORDS)
  server.replies['POST dev/help-page'] = { ok: true }
  sayOnWindow(TOGGLE_HELP_EVENT)
  await userEvent.click(button('Edit'))
  // The next keys go to whatever has the focus. Here the caret stands before the title: typing
  // “Typed ” gives “Typed Pellucrane”.
  await expect.element(surface).toHaveFocus()
  // Read afresh at each call. Pages the server refused are in it too, since it lists what was
  // sent.
  const saved = () =>
    server.edits.flatMap((edit) => {
      const [path, body] = edit as [string, { pageId: string; page: HelpPageWords }]
      return path === 'dev/help-page' ? [body] : []
    })
  return { server, saved }
}

/** The caret at an edge of the block that reads so. */
function pointAt(text: string, edge: 'start' | 'end') {
  // The whole text must match, and the first such block is taken.
  const block = [...surface.element().children].find(({ textContent }) => textContent === text)
  if (!block) throw new Error(`No block ${text}`)
  getSelection()?.selectAllChildren(block)
  if (edge === 'start') getSelection()?.collapseToStart()
  else getSelection()?.collapseToEnd()
}
/**
 * One string per block, its tag and its text, as in “H2 Top bar”.
 */
const blocks = () =>
  [...surface.element().children].map(({ tagName, textContent }) => `${tagName} ${textContent}`)

test('a page that wasn’t changed is left without a word to anyone', async () => {
  const { saved } = await openEditor()
  await userEvent.keyboard('{Meta>}s{/Meta}')
  await expect.element(surface).not.toBeInTheDocument()
  await userEvent.click(button('Edit'))
  await userEvent.keyboard('lost{Escape}')
  await expect.element(surface).not.toBeInTheDocument()
  // From where the next key isn't one for the list of recordings.
  await expect.element(button('Edit')).toHaveFocus()
  await userEvent.click(button('Edit'))
  // A click outside help closes the editor too. It would save a changed page, as the next test
  // shows.
  await userEvent.click(page.getByRole('slider', { name: /waveform/i }))
  await expect.element(surface).not.toBeInTheDocument()
  expect(saved()).toEqual([])
})

test('words are saved as they were typed, and nothing beside them is touched', async () => {
  const { saved } = await openEditor()
  pointAt('Top bar', 'end')
  await userEvent.keyboard('{Enter}')
  // Inserted in one go, because userEvent.keyboard would read the braces as the name of a key.
  document.execCommand('insertText', false, ODD)
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}so ')
  await userEvent.keyboard('{Meta>}b{/Meta}loud{Meta>}b{/Meta}{Meta>}i{/Meta}er{Meta>}i{/Meta}')
  await userEvent.click(page.getByRole('slider', { name: /waveform/i }))
  await expect.element(help.getByText('Saved')).toBeVisible()
  // The click on the waveform left help showing that one entry; this leads back to the whole page.
  await userEvent.click(button(/All help/))
  expect(markupSkeleton(help.element().innerHTML)).toContain('so <strong>loud</strong><em>er</em>')

  const { title, intro } = HELP_WORDS.pages.notebook ?? {}
  // The fallback lets the test fail on a comparison, not on taking apart a page that isn't there.
  const [{ pageId, page: words } = { pageId: '', page: undefined }] = saved()
  expect([pageId, words?.title, words?.intro]).toEqual(['notebook', title, intro])
  const [first, ...others] = words?.sections ?? []
  // A backslash before a space stays single, but one before an asterisk is doubled and the
  // asterisk gets its own. The u tags are escaped, the b tag is not. Shift and Return make a line
  // break within the paragraph.
  expect(first?.words.body).toEqual([
    `${String.raw`Odd: \ \\\* \*\*\* \*\* \<u> \</u> <b> & “–” 🎸 {keepers}`}\nso **loud***er*`,
  ])
  expect(first?.words.items).toEqual(HELP_WORDS.sections['notebook-top-bar']?.items)
  expect(others.map(({ words: section }) => section)).toEqual(others.map(({ id }) => HELP_WORDS.sections[id]))
})

test('no key breaks up the blocks that a page needs', async () => {
  await openEditor()
  const before = blocks()
  // The last case is the block just before the heading, where Delete would pull the heading up
  // into it. Cutting two characters takes off “P ”, so that block has to be a paragraph. As no
  // case may change anything, the next can start from the same blocks.
  for (const [text, edge, key] of [
    ['Top bar', 'start', '{Backspace}'],
    ['Top bar', 'start', '{Enter}'],
    ['Top bar', 'end', '{Shift>}{Enter}{/Shift}'],
    [blocks()[blocks().indexOf('H2 Top bar') - 1]?.slice(2) ?? '', 'end', '{Delete}'],
  ] as const) {
    pointAt(text, edge)
    await userEvent.keyboard(key)
    expect(blocks()).toEqual(before)
  }
  // In the middle of a term, too, Return begins a paragraph and leaves the term whole.
  pointAt('Undo', 'start')
  // The arrow puts the caret behind the U, yet the new paragraph comes after the whole term.
  await userEvent.keyboard('{ArrowRight}{Enter}more')
  expect(blocks()).toEqual(before.toSpliced(before.indexOf('H3 Undo') + 1, 0, 'P more'))
})

test('a paragraph becomes a term and back, and a page that can’t be saved stays open', async () => {
  const { saved } = await openEditor()
  pointAt('Top bar', 'end')
  // Neither line has a letter or a number, which is fine for a paragraph but not for a term.
  await userEvent.keyboard('{Enter}…{Shift>}{Enter}{/Shift}?')
  const term = button('Term')
  await expect.element(term).toHaveAttribute('aria-pressed', 'false')
  await userEvent.click(term)
  await expect.element(term).toHaveAttribute('aria-pressed', 'true')
  await expect.element(surface).toHaveFocus()

  // The press would close help, and the page with it.
  await userEvent.click(page.getByRole('banner').getByRole('button', { name: 'Close help' }))
  await expect.element(alert).toHaveTextContent('“… ?” needs a letter or a number to make its id from.')
  await expect.element(surface).toHaveFocus()
  // The window event is held back just as the button was: help stays open and nothing is sent.
  sayOnWindow(TOGGLE_HELP_EVENT)
  expect(saved()).toEqual([])
  await userEvent.click(term)
  await expect.element(alert).not.toBeInTheDocument()
  sayOnWindow(TOGGLE_HELP_EVENT)
  await expect.element(help).not.toBeInTheDocument()
  // Polled, because the page may be sent after help has gone from the screen.
  await expect.poll(() => saved()[0]?.page.sections[0]?.words.body).toEqual(['…\n?'])
})

test('what is pasted is plain text, and never a second heading', async () => {
  const { saved } = await openEditor()
  pointAt('Top bar', 'end')
  const clipboardData = new DataTransfer()
  // The same clipboard is used twice. In the heading its line break becomes a space; in a
  // paragraph it begins another one, and the leading space is dropped.
  clipboardData.setData('text/plain', ' and\r\nmore')
  clipboardData.setData('text/html', '<h2>and</h2><b>more</b>')
  // A made-up paste event inserts nothing by itself, so whatever appears was put there by the
  // editor.
  const paste = () =>
    surface
      .element()
      .dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  paste()
  await userEvent.keyboard('{Enter}')
  paste()
  await userEvent.keyboard('{Meta>}s{/Meta}')
  await expect
    .poll(() => saved()[0]?.page.sections[0]?.words)
    .toMatchObject({ heading: 'Top bar and more', body: ['and', 'more'] })
})

test('a page that wasn’t saved is shown as it is on the Mac', async () => {
  const { server } = await openEditor()
  server.refuseNext('dev/help-page')
  await userEvent.keyboard('New {Meta>}s{/Meta}')
  await expect.element(help.getByText('Not saved')).toBeVisible()
  // The title is back to what it was, without “New ”.
  await expect.element(help.getByRole('heading', { name: 'Pellucrane', exact: true })).toBeVisible()
})

test('words that weren’t saved are kept, whatever closes, until they are saved or thrown away', async () => {
  const { server, saved } = await openEditor()
  const restored = () => expect.element(surface).toHaveTextContent(/^Typed Pellucrane/)
  server.refuseNext('dev/help-page')
  await userEvent.keyboard('Typed ')
  sayOnWindow(TOGGLE_HELP_EVENT)
  await expect.element(help).not.toBeInTheDocument()

  sayOnWindow(TOGGLE_HELP_EVENT)
  await userEvent.click(button('Restore what you typed'))
  await restored()
  await userEvent.keyboard('{Escape}')
  await expect.element(surface).not.toBeInTheDocument()
  // The button that was pressed is gone by now, and the focus must not fall out of help with it.
  expect(help.element().contains(document.activeElement)).toBe(true)
  await userEvent.click(button('Restore what you typed'))
  await restored()
  await userEvent.keyboard('{Meta>}s{/Meta}')
  await expect.element(help.getByRole('heading', { name: 'Typed Pellucrane', exact: true })).toBeVisible()
  await expect.element(button('Restore what you typed')).not.toBeInTheDocument()
  expect(help.element().contains(document.activeElement)).toBe(true)
  // Two were sent, the refused one and the one that went through. Escape sent nothing in between.
  expect(saved().map(({ page: { title } }) => title)).toEqual(['Typed Pellucrane', 'Typed Pellucrane'])

  await userEvent.click(button('Edit'))
  await userEvent.keyboard('Slip {Escape}')
  await userEvent.click(button('Discard'))
  await expect.element(button('Discard')).not.toBeInTheDocument()
  expect(help.element().contains(document.activeElement)).toBe(true)
})

test('what is typed when the window ends is there when the page is edited next', async () => {
  await openEditor()
  await userEvent.keyboard('Half a ')
  // Storage as it stands with the draft in mid-typing. Escape changes what happens to the draft,
  // so this is put back afterwards.
  const kept = { ...localStorage }
  await userEvent.keyboard('{Escape}')
  // As if it had ended before that.
  Object.assign(localStorage, kept)
  await userEvent.click(button('Edit'))
  await expect.element(alert).toHaveTextContent('Restored from a draft you hadn’t saved.')
  await expect.element(surface).toHaveTextContent(/^Half a Pellucrane/)
})

test('all of Settings is edited at once, whichever tab is on screen', async () => {
  // The chosen tab is remembered in storage and would carry over into other tests, even if this
  // one fails.
  onTestFinished(() => localStorage.removeItem('pellucrane.settingsTab'))
  await openEditor()
  await userEvent.keyboard('{Escape}')
  sayOnWindow(SETTINGS_EVENT)
  await expect.element(help.getByRole('heading', { name: 'Settings › General' })).toBeVisible()
  await userEvent.click(button('Edit'))
  expect(blocks().filter((text) => text.startsWith('H2'))).toContain('H2 Backups')
})

test('of setup only the step on screen is edited, and the introduction with the first', async () => {
  // Set up by hand, since the server must say that setup isn't complete before the window is
  // shown. Help then opens by itself, so no toggle is needed.
  const server = madeUpServer([])
  server.replies['GET startup'] = { kind: 'ok', firstUseComplete: false }
  server.replies['GET dev/help-text'] = HELP_WORDS
  showWindow()
  await userEvent.click(button('Edit'))
  const intro = helpPlainText(HELP_WORDS.pages.setup?.intro ?? '')
  // The first step's section has an empty heading, hence the bare “H2 ”.
  expect(blocks().slice(0, 3)).toEqual(['H1 Setup', `P ${intro}`, 'H2 '])
  await userEvent.keyboard('{Escape}')
  await userEvent.click(page.getByRole('button', { name: 'Next' }))
  await expect.element(help).toHaveTextContent('Transcription Models')
  await userEvent.click(button('Edit'))
  expect(blocks().filter((text) => !/^(P|H3)/.test(text))).toEqual(['H1 Setup', 'H2 Transcription Models'])
  // The heading follows the title directly, so the introduction isn't there on the second step.
  expect(blocks()[1]).toBe('H2 Transcription Models')
})
