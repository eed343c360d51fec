/*
 * Checks the window's frame with a made-up server: which screen a startup verdict leads to, and
 * how starting over, support, the logo's menu and the update banner behave. Replies are set by
 * route and changed in the middle of a test to play failures and recoveries. Events said on the
 * window stand in for commands from elsewhere, and the locators shared at the top are looked up
 * anew at each use.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { CONTACT_SUPPORT_EVENT, SETTINGS_EVENT, START_OVER_EVENT, sayOnWindow } from '../data/windowEvents.ts'
import { madeUpServer } from '../testing/madeUpServer.ts'
import { openWindow, showWindow } from '../testing/openWindow.tsx'
import { rememberSetupDone } from './firstUse/onboarding.ts'

const button = (name: string) => page.getByRole('button', { name, exact: true })
const dialog = page.getByRole('dialog')
const startOver = page.getByRole('alertdialog', { name: 'Start over?' })

test('a server that has set up nobody opens setup, whatever the window remembers', async () => {
  const server = madeUpServer([])
  server.replies['GET startup'] = { kind: 'ok', firstUseComplete: false }
  // The window remembers a finished setup while the server says firstUseComplete: false, and the
  // server has to win.
  rememberSetupDone()
  showWindow()
  await expect.element(page.getByRole('heading', { name: 'Welcome' })).toBeVisible()
  // During setup there is nothing to start over, so the event must open no dialog.
  sayOnWindow(START_OVER_EVENT)
  await expect.element(startOver).not.toBeInTheDocument()
})

test('a library of a newer version can be started over, and a wipe that fails says so', async () => {
  const server = madeUpServer([])
  server.replies['GET startup'] = { kind: 'newer-profile', profileAppVersion: '9.0.0' }
  showWindow()
  await userEvent.click(button('Start over…'))
  // The leading space must not keep the word from being accepted.
  await userEvent.keyboard(' reset')
  // Held back so that the wait can be looked at: Cancel is disabled, and Escape must not close the
  // dialog, or the failure would have nowhere to appear.
  const answer = server.holdNext('profile/start-over')
  server.replies['POST profile/start-over'] = { error: 'Not now' }
  await userEvent.keyboard('{Enter}')
  await expect.element(button('Cancel')).toBeDisabled()
  await userEvent.keyboard('{Escape}')
  answer()
  await expect.element(startOver).toHaveTextContent('That did not finish.')
  // An error with this code is shown in the server's own words; the one before it, without a code,
  // got a general sentence.
  server.replies['POST profile/start-over'] = { error: 'Nothing was changed.', code: 'no_copy' }
  await userEvent.click(button('Start over'))
  await expect.element(startOver.getByRole('alert')).toHaveTextContent('Nothing was changed.')
  // A wipe that failed must not leave the mark that forces onboarding.
  expect(localStorage.getItem('pellucrane.onboarding.force')).toBeNull()
  await userEvent.keyboard('{Escape}')
  await expect.element(startOver).not.toBeInTheDocument()
  // The desktop's menu bar has the item all the same.
  sayOnWindow(SETTINGS_EVENT)
  // AppShell doesn't follow the settings event while startup is blocked, so its menu bar has to be
  // there still.
  await expect.element(button('Pellucrane menu')).toBeVisible()
})

test('Shift-Command-S is for Start over only where nothing is typed', async () => {
  await openWindow()
  await userEvent.click(page.getByRole('textbox', { name: 'Search' }))
  await userEvent.keyboard('{Shift>}{Meta>}s{/Meta}{/Shift}')
  await expect.element(startOver).not.toBeInTheDocument()
  // Tab leaves the search field, after which the same keys do open the dialog.
  await userEvent.keyboard('{Tab}{Shift>}{Meta>}s{/Meta}{/Shift}')
  await expect.element(startOver).toBeVisible()
})

test('a message to support outlives its form until it has gone', async () => {
  const { server } = await openWindow({ profile: { firstName: '', email: 'ada@example.org' } })
  const message = page.getByLabelText('What’s happening?')
  sayOnWindow(CONTACT_SUPPORT_EVENT)
  await expect.element(page.getByLabelText('Your email')).toHaveValue('ada@example.org')
  // Typed without a click, so the message field must have the focus as soon as the form opens.
  await userEvent.keyboard('No sound{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()

  sayOnWindow(CONTACT_SUPPORT_EVENT)
  await expect.element(message).toHaveValue('No sound')
  // Offline, the button offers to try again; after a rate limit it stays at Send. The text is kept
  // in both cases.
  for (const [reason, again] of [
    ['offline', 'Try again'],
    ['rate_limited', 'Send'],
  ] as const) {
    server.replies['POST support'] = { ok: false, reason }
    await userEvent.click(dialog.getByRole('button', { name: /Send|Try again/ }))
    await expect.element(dialog).toHaveTextContent('What you wrote is still here.')
    await expect.element(button(again)).toBeEnabled()
  }
  server.replies['POST support'] = { ok: true }
  await userEvent.click(button('Send'))
  await expect.element(button('Close')).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  expect(server.edits.at(-1)).toEqual(['support', { message: 'No sound', replyEmail: 'ada@example.org' }])

  sayOnWindow(CONTACT_SUPPORT_EVENT)
  // Once sent, the draft is forgotten, unlike after Escape.
  await expect.element(message).toHaveValue('')
})

test('the menu behind the logo opens what it names, and gives the focus back after it', async () => {
  const { hasRows } = await openWindow({ askBeforeArchiving: false })
  const logo = button('Pellucrane menu')
  const choose = async (name: string) => {
    await userEvent.click(logo)
    await userEvent.click(page.getByRole('menuitem', { name }))
  }
  await userEvent.click(logo)
  // Nothing has been done yet, so Undo is listed but disabled. After the archiving below it goes
  // by “Undo Archive”.
  await expect.element(page.getByRole('menuitem', { name: 'Undo' })).toHaveAttribute('aria-disabled', 'true')
  await userEvent.keyboard('{Escape}')
  await choose('About')
  await expect.element(dialog).toHaveTextContent('easier to organize.')
  await userEvent.keyboard('{Escape}')
  await expect.element(logo).toHaveFocus()
  await userEvent.keyboard('{Delete}')
  await hasRows(1)
  await choose('Undo Archive')
  await hasRows(2)
  await choose('New Recording')
  await expect.element(page.getByRole('heading', { name: 'New Recording', exact: true })).toBeVisible()
})

test('an update that waits for a restart is told until it’s dismissed, and the next one again', async () => {
  const server = madeUpServer([])
  // The window is shown anew with each reply, so that nobody waits out the five minutes between
  // the banner's questions.
  const update = (availableVersion: string) => {
    server.replies['GET app/update'] = { state: 'ready', availableVersion }
    showWindow()
  }
  const told = page.getByText(/^Update ready/)
  rememberSetupDone()
  update('2.1.0')
  await expect.element(told).toHaveTextContent('Update ready (2.1.0) — Restart to update')
  // A refused install has to give its reason and free the button for another try.
  server.refuseNext('app/update/install')
  await userEvent.click(button('Restart to update'))
  await expect.element(page.getByRole('alert')).toHaveTextContent('No')
  await expect.element(button('Restart to update')).toBeEnabled()
  await userEvent.click(button('Dismiss update banner'))
  await expect.element(told).not.toBeInTheDocument()
  // The dismissal was for 2.1.0 alone, so another version is told again.
  update('2.2.0')
  await expect.element(told).toHaveTextContent('2.2.0')
})
