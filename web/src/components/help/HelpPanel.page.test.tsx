/*
 * Drives the help panel in a browser page, inside the whole window, with made-up replies in place
 * of a server. The locators below are shared by the tests and look their element up afresh at each
 * use, so they stay good while the panel changes. Help is opened by its button, by the shortcut or
 * by a window event, and then headings, focus and the number of rows are checked. A test that
 * changes what would outlast it, such as the stored tab or the viewport, registers the way back
 * with onTestFinished.
 */
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { HELP_WORDS } from '../../data/help.ts'
import { SETTINGS_EVENT, sayOnWindow, TOGGLE_HELP_EVENT } from '../../data/windowEvents.ts'
import { madeUpServer } from '../../testing/madeUpServer.ts'
import { openWindow, showWindow } from '../../testing/openWindow.tsx'

/**
 * Exact, since other names may contain the word as well.
 */
const help = page.getByRole('region', { name: 'Help', exact: true })
const search = page.getByRole('searchbox', { name: 'Search help' })
const title = (name: string) => help.getByRole('heading', { name, exact: true })
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const waveform = page.getByRole('slider', { name: /waveform/i })

test('a click says what was clicked, and a search comes before it for as long as it lasts', async () => {
  await openWindow()
  await userEvent.click(button('Help'))
  await expect.element(search).toHaveFocus()
  await expect.element(title('Pellucrane')).toBeVisible()

  await userEvent.click(waveform)
  await expect.element(title('Waveform')).toBeVisible()
  await expect.element(title('Pellucrane')).not.toBeInTheDocument()
  // A click inside the panel doesn't count as one on the window. If it did, the entry would be
  // dropped here and couldn't come back after the search.
  await userEvent.click(title('Waveform'))
  // The spaces are there on purpose: the message has to quote the trimmed word.
  await userEvent.fill(search, ' tuning  ')
  await expect.element(help).toHaveTextContent('Nothing in help matches “tuning”.')
  // Case makes no difference to what is found, and the mark shows the word as the page spells it.
  await userEvent.fill(search, 'SNAPSHOTS')
  await expect.element(help.getByText('another page')).toBeVisible()
  await expect.element(help.getByRole('mark').first()).toHaveTextContent('Snapshots')
  // With a query in the box, Escape only empties it. The clicked entry was kept beneath the search
  // and shows again.
  await userEvent.keyboard('{Escape}')
  await expect.element(title('Waveform')).toBeVisible()

  await userEvent.click(button('All help for Pellucrane'))
  await expect.element(title('Pellucrane')).toBeVisible()
  // Now the query is empty, so the same key closes the panel. The focus then returns to the button
  // that had it when the panel was mounted.
  await userEvent.keyboard('{Escape}')
  await expect.element(help).not.toBeInTheDocument()
  await expect.element(button('Help')).toHaveFocus()
})

test('a button that opens a menu has its help, too', async () => {
  await openWindow()
  sayOnWindow(TOGGLE_HELP_EVENT)
  await userEvent.click(button('Memo actions'))
  // Whatever isn't part of an open menu can't be found by its role.
  await userEvent.keyboard('{Escape}')
  await expect.element(title('⋮ menu')).toBeVisible()
})

test('what a search finds begins at its top, wherever the page was scrolled to', async () => {
  await openWindow()
  sayOnWindow(TOGGLE_HELP_EVENT)
  await expect.element(search).toHaveFocus()
  // Scrolls well away from the top first, or the check below would pass without proving anything.
  title('Keyboard shortcuts').element().scrollIntoView()
  await userEvent.fill(search, 'the')
  await expect.element(help.getByRole('mark').first()).toBeInViewport()
})

test('Command-H opens and closes help, and its keys are not for the list', async () => {
  // Without a question before archiving, a Delete that got through to the list would show at once
  // as a missing row.
  const { hasRows } = await openWindow({ askBeforeArchiving: false })
  await userEvent.keyboard('{Meta>}h{/Meta}')
  await expect.element(search).toHaveFocus()
  await userEvent.click(waveform)
  // The focus goes to a button because in the search box Delete would have letters to work on.
  // From here it can only bubble up, and the panel has to stop it.
  const back = button('All help for Pellucrane')
  ;(back.element() as HTMLElement).focus()
  await userEvent.keyboard('{Delete}')
  await hasRows(2)
  await userEvent.keyboard('{Meta>}h{/Meta}')
  await expect.element(help).not.toBeInTheDocument()
  // What the desktop shell says when it keeps the key to itself.
  sayOnWindow(TOGGLE_HELP_EVENT)
  await expect.element(help).toBeVisible()
})

test('what is pressed after a click on the text of help is not for the list either', async () => {
  const { hasRows } = await openWindow({ askBeforeArchiving: false })
  sayOnWindow(TOGGLE_HELP_EVENT)
  await userEvent.click(help.getByText('Click any part of the window'))
  // Command-Backspace is tried too: the panel lets some Command keys through to the window, and
  // this one mustn't be among them.
  await userEvent.keyboard('{Delete}{Meta>}{Backspace}{/Meta}')
  await hasRows(2)
  await userEvent.keyboard('{Escape}')
  await expect.element(help).not.toBeInTheDocument()
})

test('whoever looks something up while typing words types on where they were', async () => {
  await openWindow()
  await userEvent.click(page.getByLabelText('Lyrics, click to edit'))
  // Five steps back from the end put the caret right after “river”, before the space. That is why
  // “ runs” typed later gives “The river runs deep”.
  await userEvent.keyboard('The river deep{ArrowLeft>5/}{Meta>}h{/Meta}')
  await expect.element(search).toHaveFocus()
  // The first Escape empties the query, the second closes help and brings the caret back.
  await userEvent.keyboard('chords{Escape}{Escape} runs')
  await expect.element(page.getByLabelText('Edit transcript')).toHaveTextContent('The river runs deep')
})

test('help is about the tab of Settings on screen, and what was clicked there goes with it', async () => {
  // The chosen tab is remembered in local storage and would otherwise decide where a later test
  // starts.
  onTestFinished(() => localStorage.removeItem('pellucrane.settingsTab'))
  await openWindow()
  sayOnWindow(TOGGLE_HELP_EVENT)
  sayOnWindow(SETTINGS_EVENT)
  await expect.element(title('Settings › General')).toBeVisible()
  await userEvent.click(page.getByRole('heading', { name: 'Playback' }))
  await expect.element(title('Auto-play on click')).toBeVisible()
  await userEvent.click(page.getByRole('tab', { name: 'Backups' }))
  await expect.element(title('Settings › Backups')).toBeVisible()
  // Back on the first tab its page shows, not the entry clicked there earlier: leaving the tab
  // dropped it for good.
  await userEvent.click(page.getByRole('tab', { name: 'General' }))
  await expect.element(title('Settings › General')).toBeVisible()
})

test('help opens by itself for setup and follows its steps, until it’s closed', async () => {
  const server = madeUpServer([])
  server.replies['GET startup'] = { kind: 'ok', firstUseComplete: false }
  showWindow()
  await expect.element(title('Setup')).toBeVisible()
  // Help that opened by itself leaves the focus with the setup step. Opened by the button at the
  // end of this test, it takes the focus to its search box.
  await expect.element(page.getByRole('heading', { name: 'Welcome', level: 1 })).toHaveFocus()
  await expect.element(help).toHaveTextContent('You can always go back.')
  await userEvent.click(button('Next'))
  await expect.element(title('Setup › Transcription Models')).toBeVisible()
  await expect.element(help).not.toHaveTextContent('You can always go back.')
  await expect.element(help.getByText('Anonymous Usage Data')).toBeVisible()
  await userEvent.click(button('Close help'))
  await userEvent.click(button('Back'))
  await expect.element(help).not.toBeInTheDocument()
  await userEvent.click(button('Help'))
  await expect.element(search).toHaveFocus()
})

test('words that were published since take the place of those that came with the app', async () => {
  const { server } = await openWindow()
  // Replaces a single page and keeps the others as they came with the app.
  const pages = { ...HELP_WORDS.pages, notebook: { title: 'Better words', intro: '' } }
  server.replies['GET help-words'] = { source: 'remote', n: 2, words: { ...HELP_WORDS, pages } }
  sayOnWindow(TOGGLE_HELP_EVENT)
  await expect.element(title('Better words')).toBeVisible()
})

test('beside help the smallest window still shows the open track', async () => {
  await page.viewport(800, 560)
  onTestFinished(() => page.viewport(1280, 840))
  await openWindow()
  sayOnWindow(TOGGLE_HELP_EVENT)
  await expect.element(help).toBeVisible()
  const { left, right } = waveform.element().getBoundingClientRect()
  // Both edges count: the waveform may neither slip out at the left nor reach under the panel at
  // the right.
  expect(left).toBeGreaterThan(0)
  expect(right).toBeLessThan(help.element().getBoundingClientRect().left)
})
