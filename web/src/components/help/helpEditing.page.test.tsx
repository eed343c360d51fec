import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { HelpPageWords, HelpPublishState } from '#shared/helpEditing.ts'
import type { HelpWords } from '#shared/helpWords.ts'
import { HELP_WORDS } from '../../data/help.ts'
import { sayOnWindow, TOGGLE_HELP_EVENT } from '../../data/windowEvents.ts'
import { openWindow } from '../../testing/openWindow.tsx'

const help = page.getByRole('region', { name: 'Help', exact: true })
const title = (name: string) => help.getByRole('heading', { name, exact: true })
const button = (name: string) => help.getByRole('button', { name, exact: true })
const box = help.getByRole('checkbox', { name: 'Show edit mode' })
const surface = page.getByRole('textbox', { name: 'Help page' })
const pressEdit = () => userEvent.keyboard('{Meta>}e{/Meta}')

const titled = (name: string): HelpWords => ({
  ...HELP_WORDS,
  pages: { ...HELP_WORDS.pages, notebook: { title: name, intro: '' } },
})

/** A window whose user tries the app for its makers, in a packaged app. */
async function openOnMarkedMac(isOn = false) {
  const { server } = await openWindow()
  const switchTo = (on: boolean) => {
    server.replies['POST dev/help-mode'] = { on: !on }
    server.replies['GET dev/help-mode'] = { offered: true, on, editsPath: '/edits' }
    if (on) server.replies['GET dev/help-text'] = titled('Edited')
    else delete server.replies['GET dev/help-text']
  }
  switchTo(isOn)
  server.replies['GET profile/tester'] = { tester: true }
  server.replies['GET help-words'] = { source: 'remote', n: 1, words: titled('Published') }
  server.replies['POST dev/help-page'] = { ok: true }
  return { server, switchTo }
}

test('Command-E opens help to be edited, and then turns that off and on', async () => {
  const { server, switchTo } = await openOnMarkedMac()
  server.replies['GET dev/help-text'] = titled('Edited')
  await pressEdit()
  await expect.element(box).toBeChecked()
  await userEvent.click(button('Edit'))
  await userEvent.keyboard('lost')
  await pressEdit()
  await expect.element(surface).toBeVisible()
  await userEvent.keyboard('{Escape}')

  switchTo(true)
  await userEvent.click(page.getByRole('searchbox', { name: 'Search help' }))
  await pressEdit()
  await expect.element(title('Published')).toBeVisible()
  await expect.element(box).not.toBeChecked()
  await expect.element(button('Edit')).not.toBeInTheDocument()
  await userEvent.keyboard('a')
  await pressEdit()
  await userEvent.clear(page.getByRole('searchbox', { name: 'Search help' }))
  await expect.element(box).not.toBeChecked()
  expect(server.edits).toEqual([
    ['dev/help-mode', { on: true }],
    ['dev/help-mode', { on: false }],
  ])
})

test('on any other Mac the key does nothing, and nothing in help tells of editing', async () => {
  await openWindow()
  await pressEdit()
  // Had the key opened help, this would close it.
  sayOnWindow(TOGGLE_HELP_EVENT)
  await expect.element(title('Pellucrane')).toBeVisible()
  await expect.element(box).not.toBeInTheDocument()
  await expect.element(button('Edit')).not.toBeInTheDocument()
})

test('published words that come late never take the place of edited ones', async () => {
  const { server } = await openOnMarkedMac()
  const publishedCome = server.holdNext('help-words')
  sayOnWindow(TOGGLE_HELP_EVENT)
  await expect.element(box).not.toBeChecked()
  server.replies['GET dev/help-text'] = titled('Edited')
  await userEvent.click(box)
  await expect.element(title('Edited')).toBeVisible()
  publishedCome()

  await userEvent.click(button('Edit'))
  await userEvent.keyboard('Well {Meta>}s{/Meta}')
  await expect.element(title('Well Edited')).toBeVisible()
  const [path, body] = server.edits.at(-1) as [string, { page: HelpPageWords }]
  expect([path, body.page.title]).toEqual(['dev/help-page', 'Well Edited'])
})

test('edited words that come when the mode is off again are not shown', async () => {
  const { server } = await openOnMarkedMac(true)
  const editedCome = server.holdNext('dev/help-text')
  sayOnWindow(TOGGLE_HELP_EVENT)
  await userEvent.click(box)
  await expect.element(title('Published')).toBeVisible()
  editedCome()
  // Whatever would follow has by now: the next switch waits for the server twice.
  server.replies['POST dev/help-mode'] = { on: false }
  await userEvent.click(box)
  await expect.element(title('Published')).toBeVisible()
  await expect.element(button('Edit')).not.toBeInTheDocument()
})

test('edits are published to everyone on the version that was read, and taken back', async () => {
  const { server } = await openOnMarkedMac(true)
  const state: HelpPublishState = { version: '1.4.0', keySet: false, changed: 0, live: null, liveError: null }
  const tell = (news: Partial<HelpPublishState>) => {
    server.replies['GET dev/help-publish'] = { ...state, ...news }
  }
  // Elsewhere the next key would be for the list of recordings.
  const hasFocus = () => expect(help.element().contains(document.activeElement)).toBe(true)
  tell({})
  sayOnWindow(TOGGLE_HELP_EVENT)
  const key = help.getByLabelText('Publishing key')
  await userEvent.fill(key, ' ')
  await expect.element(button('Save')).toBeDisabled()
  server.refuseNext('dev/help-publish/key')
  await userEvent.fill(key, 'secret')
  await userEvent.click(button('Save'))
  await expect.element(help.getByText('No', { exact: true })).toBeVisible()
  hasFocus()
  await expect.element(key).toHaveValue('')

  server.replies['POST dev/help-publish/key'] = { keySet: true }
  tell({ keySet: true })
  await userEvent.fill(key, 'secret')
  await userEvent.keyboard('{Enter}')
  await expect.element(help.getByText('Publishing key saved.')).toBeVisible()
  hasFocus()
  const publish = button('Publish to everyone on 1.4.0…')
  await expect.element(publish).toBeDisabled()

  tell({ keySet: true, changed: 1 })
  await userEvent.click(button('Edit'))
  await userEvent.keyboard('Well {Meta>}s{/Meta}')
  await userEvent.dblClick(publish)
  await expect.element(help.getByText('Publish 1 entry to everyone on 1.4.0?')).toBeVisible()
  await userEvent.click(button('Cancel'))
  hasFocus()
  await userEvent.click(publish)
  server.replies['POST dev/help-publish'] = { published: { n: 1 } }
  tell({ keySet: true, changed: 1, live: { current: 1, history: [] } })
  await userEvent.click(button('Publish'))
  await expect.element(help.getByText('Published to 1.4.0.')).toBeVisible()
  await expect.element(help.getByText('Live on 1.4.0: publish 1.')).toBeVisible()
  hasFocus()
  server.replies['POST dev/help-publish/clear'] = {}
  await userEvent.click(button('Back to the built-in help'))
  await expect.element(help.getByText('Back to the built-in help.', { exact: true })).toBeVisible()
  expect(server.edits.slice(-2)).toEqual([
    ['dev/help-publish', { version: '1.4.0' }],
    ['dev/help-publish/clear', {}],
  ])
  expect(document.body.textContent).not.toContain('secret')
})
