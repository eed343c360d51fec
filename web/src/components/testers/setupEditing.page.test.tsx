/*
 * Drives the setup preview, the editor of its words and the tour in a browser page, with a server
 * whose replies the tests set. A test opens the window with `openTesters`, gets to the preview
 * with `showSetup` or to the tour by its event, and then acts by clicks and keys. It checks what
 * is on the page and, through `sent` or `server.edits`, what went out. Saved words and drafts go
 * to different paths, so a test can tell that something was kept without being saved.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { StoredSettings } from '#shared/settings.ts'
import { takeNames } from '../../data/edition.ts'
import { SETUP_WORDS, setupText } from '../../data/setupWords.ts'
import { SETTINGS_EVENT, SHOW_TOUR_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { requestSettingsTab } from '../../state/settingsTabs.ts'
import { openWindow } from '../../testing/openWindow.tsx'
import { stubMicrophone } from '../../testing/stubMicrophone.ts'
import { announceHelpEditMode } from '../help/helpEditMode.ts'

/**
 * Locators search the page each time they are used. That is why `box` and `preview` can be shared
 * by all tests and still work after an editor has closed and opened again.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const title = (name: string) => page.getByRole('heading', { level: 1, name })
const box = page.getByRole('textbox', { name: 'The page’s words' })
const preview = page.getByRole('region', { name: 'Setup preview', exact: true })

// The inner function is the cleanup: Vitest runs what `beforeEach` returns after each test.
beforeEach(() => () => vi.restoreAllMocks())

/** The window of a tester, with what was sent of setup's words. */
async function openTesters({ on = true, settings = {} as StoredSettings } = {}) {
  const { server } = await openWindow(settings)
  Object.assign(server.replies, {
    'GET profile/tester': { tester: true },
    'GET dev/help-mode': { offered: true, on },
    'GET dev/setup-words': {
      words: SETUP_WORDS,
      editable: ['welcome', 'models', 'voiceMemos', 'notes', 'name', 'ready'],
    },
    'GET dev/setup-draft': {},
    'POST dev/setup-draft': { ok: true },
    'POST dev/setup-text': { ok: true },
  })
  // Picks the bodies sent to one path, in the order they went out. Edits of another shape or path
  // give an empty list and drop out.
  const sent = (path: string) =>
    server.edits.flatMap((edit) => (Array.isArray(edit) && edit[0] === `dev/${path}` ? [edit[1]] : []))
  return { server, sent }
}

async function showSetup() {
  requestSettingsTab('about')
  sayOnWindow(SETTINGS_EVENT)
  await userEvent.click(button('Show setup'))
  // Waits for the focus as well as the page, so keys pressed afterwards reach the preview and not
  // the settings behind it.
  await expect.element(title('Welcome')).toHaveFocus()
}

test('a tester edits a page where it stands, and the preview stays until Escape means it', async () => {
  const { sent } = await openTesters()
  await showSetup()
  await userEvent.click(page.getByText('Our pledge to you'))
  await expect.element(box).toHaveFocus()
  // The text lands in front of the old words, so the editor opens with its caret at the start.
  // Escape in the box saves and closes the editor but not the preview.
  await userEvent.keyboard('Hello and {Escape}')
  await expect.element(title('Hello and Welcome')).toBeVisible()
  const text = `Hello and ${setupText(SETUP_WORDS, 'welcome', 'page')}`
  // The whole page's text is sent, not just the part that was typed, and it's sent once.
  expect(sent('setup-text')).toEqual([{ section: 'welcome', key: 'page', text }])
  // The focus has to be back in the preview, or the next Escape wouldn't close it.
  await expect.element(button('Edit this page’s words')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(preview).not.toBeInTheDocument()
  await expect.element(button('Show setup')).toHaveFocus()
})

test('a click away saves once, and a refused text stays in its box with the reason', async () => {
  const { server, sent } = await openTesters()
  await showSetup()
  await userEvent.click(button('Next'))
  await userEvent.click(button('Edit this page’s words'))
  await userEvent.keyboard('My ')
  // Refuses one request. The second click below sends the same text and gets through.
  server.refuseNext('dev/setup-text')
  await userEvent.click(page.getByText('Step 2 of 6'))
  await expect.element(page.getByRole('alert')).toHaveTextContent('Not saved: No.')
  await expect.element(box).toHaveFocus()
  // The click is a press outside the box and also takes its focus away. Both lead to a save, and
  // just one request may come of it.
  expect(sent('setup-text')).toHaveLength(1)
  await expect.element(box).toHaveValue(`My ${setupText(SETUP_WORDS, 'models', 'page')}`)
  await userEvent.click(page.getByText('Step 2 of 6'))
  await expect.element(title('My Transcription Models')).toBeVisible()
  await expect.element(box).not.toBeInTheDocument()
  expect(sent('setup-text')).toHaveLength(2)
})

test('Cancel doesn’t call unsaved what is on its way', async () => {
  const { server } = await openTesters()
  await showSetup()
  await userEvent.click(button('Edit this page’s words'))
  await userEvent.keyboard('Slow ')
  // Holds the answer until `savedNow` is called, which keeps the page in its saving state for the
  // checks in between.
  const savedNow = server.holdNext('dev/setup-text')
  await userEvent.click(button('Save'))
  await expect.element(button('Saving…')).toBeVisible()
  // A text on its way may still be saved, so Cancel can't promise "nothing saved" at this point.
  await expect.element(button('Cancel')).toBeDisabled()
  savedNow()
  await expect.element(title('Slow Welcome')).toBeVisible()
})

test('what Cancel took back can be had again', async () => {
  const { sent } = await openTesters()
  await showSetup()
  await userEvent.click(button('Edit this page’s words'))
  await userEvent.keyboard('Oh! ')
  await userEvent.click(button('Cancel'))
  await expect.element(preview).toHaveTextContent('Cancelled, nothing saved.')
  // Opens the editor again with the cancelled text in it, and from there it counts as a draft.
  await userEvent.click(button('Restore what you typed'))
  await expect.element(preview).toHaveTextContent('Restored from a draft you hadn’t saved.')
  await expect.element(box).toHaveValue(`Oh! ${setupText(SETUP_WORDS, 'welcome', 'page')}`)
  await userEvent.click(button('Discard draft'))
  await expect.element(box).toHaveValue(setupText(SETUP_WORDS, 'welcome', 'page'))
  // After discarding, the box holds the saved words again, so this Cancel has no change to put
  // aside and just closes the editor.
  await userEvent.click(button('Cancel'))
  expect(sent('setup-text')).toEqual([])
})

test('a window that closes keeps what was typed a moment ago as a draft, and saves nothing', async () => {
  const { sent } = await openTesters()
  await showSetup()
  await userEvent.click(button('Edit this page’s words'))
  await userEvent.keyboard('Half a ')
  // The events are sent by hand, so the page only believes that it's closing. It lives on, and the
  // test can still look at it and close the editor at the end.
  dispatchEvent(new Event('beforeunload'))
  dispatchEvent(new Event('pagehide'))
  const draft = `Half a ${setupText(SETUP_WORDS, 'welcome', 'page')}`
  // Polled because the request goes out after the event. The last draft is the one that counts, as
  // a pause while typing may already have sent a shorter one.
  await expect.poll(() => sent('setup-draft').at(-1)).toMatchObject({ draft })
  expect(sent('setup-text')).toEqual([])
  await userEvent.click(button('Cancel'))
})

test('an editor closes with edit mode, and comes back with what was typed', async () => {
  await openTesters()
  await showSetup()
  await userEvent.click(button('Next'))
  await userEvent.click(button('Next'))
  await userEvent.click(button('Edit this page’s words'))
  await userEvent.keyboard('Half a ')
  // Turning edit mode off takes the editor away without a save: the heading still has its saved
  // words, without "Half a".
  announceHelpEditMode(false)
  await expect.element(box).not.toBeInTheDocument()
  await expect.element(title('Voice Memos')).toBeVisible()
  await expect.element(button('Edit this page’s words')).not.toBeInTheDocument()
  announceHelpEditMode(true)
  // Nobody clicks the edit button here. The editor was open when its page lost it, so it opens by
  // itself and fills in the held draft.
  await expect.element(box).toHaveValue(`Half a ${setupText(SETUP_WORDS, 'voiceMemos', 'page')}`)
  await userEvent.click(button('Cancel'))
})

test('the preview changes nothing, and asks macOS nothing', async () => {
  const { server } = await openTesters({ on: false, settings: { appleNotesSyncEnabled: true } })
  // Opening the window may have sent edits of its own. Those before this point are left out of the
  // comparison at the end.
  const before = server.edits.length
  await showSetup()
  for (const [step, control] of [
    ['Transcription Models', 'Send problem reports'],
    ['Voice Memos', 'messaging Support'],
    ['Apple Notes', 'Import lyrics'],
    ['Terms and Profile', 'First name'],
    ['Processing', '25%'],
  ] as const) {
    await userEvent.click(button('Next'))
    await expect.element(title(step)).toBeVisible()
    const { left, top, width, height } = preview.getByText(control).element().getBoundingClientRect()
    // Asks what a pointer would reach at the middle of the control. It must be something outside
    // any button, field, label or link. A point off the screen doesn't pass either: `hit` is then
    // null and the chain gives undefined, which isn't null.
    const hit = document.elementFromPoint(left + width / 2, top + height / 2)
    expect(hit?.closest('button, input, label, a')).toBeNull()
  }
  await userEvent.click(button('Open my library'))
  await expect.element(preview).not.toBeInTheDocument()
  expect(server.edits.slice(before)).toEqual([])
})

test('the way back to a take that is recorded leads out of the preview, whose keys aren’t the library’s', async () => {
  // Comes before the window is opened, so the recording below never asks for a real microphone.
  stubMicrophone()
  await openTesters()
  const record = button(takeNames('music').record)
  await userEvent.click(record)
  await expect.element(button('Stop recording')).toBeVisible()
  await showSetup()
  // The recording goes on behind the preview. This control has to close the preview, since the
  // button that stops the take is in the window beneath.
  await userEvent.click(page.getByTitle('Go to the track being recorded'))
  await expect.element(preview).not.toBeInTheDocument()
  await userEvent.click(button('Stop recording'))
  // The next test has a server of its own, which must know nothing of this take.
  await expect.element(record).toHaveAttribute('aria-disabled', 'false')
})

test('the tour’s words are edited in its card, and Escape there saves', async () => {
  const { sent } = await openTesters()
  sayOnWindow(SHOW_TOUR_EVENT)
  await userEvent.click(button('Edit the tour’s words'))
  // `fill` replaces all the words. The first line becomes the card's title and each line with a
  // dash a step, so this makes a tour named "Tips" with one step, "Sing".
  await userEvent.fill(box, 'Tips\n- Sing')
  await userEvent.keyboard('{Escape}')
  const tour = page.getByRole('dialog', { name: 'Tips' })
  await expect.element(tour).toHaveTextContent('Step 1 of 1')
  await expect.element(tour).toHaveTextContent('Sing')
  expect(sent('setup-text')).toEqual([{ section: 'ready', key: 'tips', text: 'Tips\n- Sing' }])

  // A tour without a step can still be given one.
  await userEvent.click(button('Edit the tour’s words'))
  // A title with no steps. The card must stay open after the save, with its edit button in focus,
  // or there would be no way to add a step again.
  await userEvent.fill(box, 'Tips')
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Edit the tour’s words')).toHaveFocus()
  // The box is closed by now, so this Escape goes to the card itself and ends the tour.
  await userEvent.keyboard('{Escape}')
  await expect.element(tour).not.toBeInTheDocument()
})

test('the preview shows the question about the rest of the library, also where nothing is left', async () => {
  const { server } = await openTesters()
  const slice = { percent: 100, count: 0, bytes: 0, audioSeconds: 0, etaSeconds: null }
  // Set before the preview opens, so it's there when the page asks for it. The one slice covers
  // 100 percent and holds no memos.
  server.replies['GET library/slices'] = { slices: [slice] }
  await showSetup()
  for (const step of [2, 3, 4, 5, 6]) {
    await userEvent.click(button('Next'))
    // Waits for each step before the next click, so that no click lands on a page that is about to
    // be replaced.
    await expect.element(preview.getByText(`Step ${step} of 6`)).toBeVisible()
  }
  // A count of 0 is shown as a choice like any other; the question isn't skipped for having
  // nothing to offer.
  await expect.element(preview.getByText('0 memos')).toBeVisible()
  await expect.element(preview.getByText('How much of your remaining library')).toBeVisible()
})
