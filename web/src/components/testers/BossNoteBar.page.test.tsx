/*
 * Checks the note bar in a browser page against a made-up server: what goes with a note, when its
 * field is emptied, and how it hides and opens. Both tests start from one helper that shows the
 * window as a developer build. The steps of the first test build on each other, so their order
 * matters.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { SETTINGS_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { requestSettingsTab } from '../../state/settingsTabs.ts'
import { madeUpServer } from '../../testing/madeUpServer.ts'
import { showWindow } from '../../testing/openWindow.tsx'
import { wireRecording, wireWords } from '../../testing/recordings.ts'
import { rememberSetupDone } from '../firstUse/onboarding.ts'
import { showHelp } from '../help/helpOpen.ts'

const note = page.getByRole('textbox', { name: 'Note for the developers' })

function openDeveloperBuild() {
  const server = madeUpServer([wireRecording({ id: 'A', transcript: wireWords('The ferry leaves at nine') })])
  // The gate looks for `devTools` in the settings and renders no bar without it.
  const settings = { stored: {}, effective: {}, analytics: {}, meta: { devTools: true }, models: [] }
  Object.assign(server.replies, { 'GET settings': settings, 'POST dev/boss-note': { ok: true } })
  rememberSetupDone()
  showWindow()
  const sent = () =>
    server.edits.flatMap((edit) => (Array.isArray(edit) && edit[0] === 'dev/boss-note' ? [edit[1]] : []))
  return { server, sent }
}

test('a note goes with what the window shows, and stays in its field until it has gone', async () => {
  const { server, sent } = openDeveloperBuild()
  await userEvent.click(note)
  // Spaces alone are no note, so this Enter must send nothing.
  await userEvent.keyboard('  {Enter}')
  expect(sent()).toEqual([])
  await userEvent.fill(note, 'Too loud')
  // Refused once: the text has to survive that, as the second Enter further down sends it without
  // typing it again.
  server.refuseNext('dev/boss-note')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Couldn’t send')).toHaveAttribute('title', 'No')
  await expect.element(note).toHaveValue('Too loud')

  requestSettingsTab('general')
  sayOnWindow(SETTINGS_EVENT)
  showHelp(true)
  await userEvent.click(page.getByText('Ask before archiving').first())
  const helpTitle = page.getByRole('region', { name: 'Help' }).getByRole('heading', { level: 3 })
  await expect.element(helpTitle).toHaveTextContent('Ask before archiving')
  // Text in help counts as selected, since just the bar's own field is left out. The click on the
  // note that follows must not wipe it.
  getSelection()?.selectAllChildren(helpTitle.element())
  await userEvent.click(note)
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Sent', { exact: true })).toBeVisible()
  await expect.element(note).toHaveValue('')
  expect(sent().at(-1)).toMatchObject({
    text: 'Too loud',
    context:
      '[app: Settings, General tab; help: settings-general/ask-before-archiving; selected: "Ask before archiving"]',
  })
})

test('the bar stays out of the way once it’s hidden', async () => {
  openDeveloperBuild()
  await userEvent.click(page.getByRole('button', { name: 'Hide', exact: true }))
  await expect.element(note).not.toBeInTheDocument()
  showWindow()
  const opener = page.getByRole('button', { name: 'Write a note for the developers' })
  // The second window reads the stored choice and starts collapsed as well, which makes two
  // openers.
  await expect.poll(() => opener.elements()).toHaveLength(2)
  await userEvent.click(opener.first())
  await expect.element(note).toHaveFocus()
})
