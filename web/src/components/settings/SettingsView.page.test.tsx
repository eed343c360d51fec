import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ApiModel } from '#shared/models.ts'
import type { StoredSettings } from '#shared/settings.ts'
import { NEW_RECORDING_EVENT, RESTORED_EVENT, SETTINGS_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { openWindow } from '../../testing/openWindow.tsx'

/**
 * These are locators and not elements: each use searches the page again, so they can be made
 * before a window is open.
 */
const tab = (name: string) => page.getByRole('tab', { name })
const tick = (name: string) => page.getByRole('checkbox', { name })
const back = page.getByRole('main').getByRole('button', { name: 'Back to Pellucrane' })
/**
 * Looked for within main, so that a status elsewhere in the window isn't read by mistake.
 */
const status = page.getByRole('main').getByRole('status')

/**
 * Waits for the Profile heading, which proves that the settings were loaded and the General tab is
 * showing. The stored tab is removed after the test, or the next one would open on it and never
 * find that heading.
 */
async function openSettings(settings: StoredSettings = {}) {
  onTestFinished(() => localStorage.removeItem('pellucrane.settingsTab'))
  const { server } = await openWindow(settings)
  sayOnWindow(SETTINGS_EVENT)
  await expect.element(page.getByRole('heading', { name: 'Profile' })).toBeVisible()
  return server
}

test('the arrow keys go through the tabs, and Settings opens on the last one next time', async () => {
  await openSettings()
  await expect.element(page.getByRole('heading', { name: 'Settings' })).toHaveFocus()
  // Focus starts on the heading, so the Tab key first has to bring it to the selected tab; the
  // arrow keys are heard only within the tab list.
  await userEvent.keyboard('{Tab}{Tab}{ArrowLeft}{ArrowRight}{ArrowRight}')
  await expect.element(tab('Archive')).toHaveFocus()
  // The role finds a single panel although all are mounted, because hidden ones aren't exposed.
  // Its name comes from the tab that labels it.
  await expect.element(page.getByRole('tabpanel')).toHaveAccessibleName('Archive')
  await userEvent.click(back)
  await expect.element(page.getByRole('list', { name: 'Voice memos' })).toBeVisible()
  sayOnWindow(SETTINGS_EVENT)
  await expect.element(tab('Archive')).toHaveAttribute('aria-selected', 'true')
})

test('a new recording leads from Settings to its blank track, whatever track was open before', async () => {
  await openWindow()
  // Moves to a track in the list first, so that the blank track has another one to win over.
  await userEvent.keyboard('{ArrowDown}')
  sayOnWindow(SETTINGS_EVENT)
  await expect.element(page.getByRole('heading', { name: 'Profile' })).toBeVisible()
  sayOnWindow(NEW_RECORDING_EVENT)
  await expect.element(page.getByRole('heading', { name: 'New Recording', exact: true })).toBeVisible()
})

test('what is changed while a save is on its way is saved next, also when Settings is left at once', async () => {
  const server = await openSettings()
  // Keeps the answer to the next save back until `answer` is called, so the second tick falls
  // while the first save is still under way.
  const answer = server.holdNext('settings')
  await userEvent.click(tick('Auto-play on click'))
  await expect.element(status).toHaveTextContent('Saving…')
  await userEvent.click(tick('Ask before archiving'))
  answer()
  // Nothing is clicked after the answer, so the second change must have been sent by the page
  // itself.
  await expect.poll(() => server.settings).toMatchObject({ autoPlayOnClick: true, askBeforeArchiving: false })
  await expect.element(status).toHaveTextContent('Saved.')
  const answerLast = server.holdNext('settings')
  await userEvent.click(tick('Auto-play on click'))
  await userEvent.click(back)
  sayOnWindow(SETTINGS_EVENT)
  // Settings opened again must wait for the save that is still held; otherwise it would show the
  // old value.
  await expect.element(page.getByText('Loading settings…')).toBeInTheDocument()
  answerLast()
  await expect.element(tick('Auto-play on click')).not.toBeChecked()
  expect(server.settings.autoPlayOnClick).toBe(false)
  // One save for turning auto-play on, one for the archiving question and one for turning
  // auto-play off: three, with none sent twice.
  expect(server.edits).toHaveLength(3)
})

test('a save that is refused says why, and is tried again until it goes through', async () => {
  const server = await openSettings()
  // Only one save is refused. The test does nothing more after the click, so "Saved." can only
  // come from a further try by the page, which must also take the error away.
  server.refuseNext('settings')
  await userEvent.click(tick('Preserve incoming titles'))
  await expect.element(page.getByRole('alert')).toHaveTextContent('No')
  await expect.element(status).toHaveTextContent('Saved.')
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  expect(server.settings.preserveIncomingTitles).toBe(false)
})

test('what was switched off in another window stays off', async () => {
  const server = await openSettings()
  // Changes the server's settings behind the page's back, as another window would. The focus event
  // then stands for the user coming back to this one.
  server.settings = { usageAnalyticsEnabled: false }
  dispatchEvent(new Event('focus'))
  await userEvent.click(tick('Auto-play on click'))
  await expect.element(status).toHaveTextContent('Saved.')
  // The save of auto-play must not carry along the analytics value that this page had loaded
  // earlier.
  expect(server.settings).toMatchObject({ usageAnalyticsEnabled: false, autoPlayOnClick: true })
})

test('restored settings aren’t overwritten by those that were on screen', async () => {
  const server = await openSettings()
  const autoPlay = tick('Auto-play on click').element() as HTMLElement
  // In one go: half a second later the change would have been saved already.
  autoPlay.click()
  sayOnWindow(RESTORED_EVENT)
  // Closing the window and leaving Settings are both moments at which a waiting change could still
  // be sent. After a restore neither may send it, so the record of edits stays empty.
  dispatchEvent(new Event('beforeunload'))
  await userEvent.click(back)
  expect(server.edits).toEqual([])
})

test('settings that can’t be read are never written', async () => {
  const { server } = await openWindow()
  // Refuses the reading of the settings and not a save. openSettings can't be used here, as it
  // waits for a heading that won't come.
  server.refuseNext('settings')
  sayOnWindow(SETTINGS_EVENT)
  await expect.element(page.getByRole('alert')).toHaveTextContent('No')
  await expect.element(page.getByRole('tabpanel')).not.toBeInTheDocument()
  await userEvent.click(back)
  expect(server.edits).toEqual([])
})

test('a download that setup began is followed to its end', async () => {
  const model = { id: 'small', label: 'Small', approxBytes: 1, downloaded: false, path: '', fileBytes: null }
  const { server } = await openWindow()
  // The server says that the download is already running when Settings opens, so no button is
  // pressed in this test.
  server.models = [{ ...model, downloading: true }]
  server.replies['POST models/small/download'] = new Response(
    '{"type":"progress","percent":40}\n{"type":"done"}\n',
  )
  // Held before Settings opens, because the request goes out without any click.
  const end = server.holdNext('models/small/download')
  sayOnWindow(SETTINGS_EVENT)
  await expect.poll(() => server.edits).toEqual([['models/small/download', null]])
  // The model has to count as downloaded before the stream ends. The settings read after that then
  // show one missing model fewer, which is what brings the message.
  server.models = [{ ...model, downloaded: true, downloading: false }]
  end()
  await expect.element(status).toHaveTextContent('Model downloaded.')
})

test('a model that setup left behind is fetched and followed here, and Process Library says where', async () => {
  const model = { id: 'qwen3-4b-q4_k_m', label: 'Title', approxBytes: 1e6, downloaded: false } as ApiModel
  const { server } = await openWindow()
  // One model is missing and one is there, so the card should offer just the first.
  server.models = [model, { ...model, id: 'small', downloaded: true }]
  sayOnWindow(SETTINGS_EVENT)
  await userEvent.click(page.getByRole('button', { name: 'Process Library…' }))
  const where = 'Title model: not downloaded yet. Download it in Settings › General.'
  await expect.element(page.getByText(where)).toBeVisible()
  await userEvent.keyboard('{Escape}')
  const download = `models/${model.id}/download`
  // Sets the next reply to a stream of a single event, written as one line of JSON.
  const answer = (event: object) => {
    server.replies[`POST ${download}`] = new Response(`${JSON.stringify(event)}\n`)
  }
  answer({ type: 'error', error: 'ENOSPC: no space left on device, write' })
  const card = page.getByRole('region', { name: 'Transcription Models' })
  await userEvent.click(card.getByRole('button', { name: 'Download' }))
  // The system's error text is turned into words for the user.
  await expect.element(card).toHaveTextContent('The disk is full.')
  // The model that is already there must have no row. The case of the letters matters here, as the
  // card's own heading reads "Transcription Models".
  await expect.element(card).not.toHaveTextContent('Transcription model')

  // The main process takes it up again by itself.
  answer({ type: 'done' })
  const end = server.holdNext(download)
  server.models = [{ ...model, downloading: true }]
  // Nothing was clicked since the error, so the bar shows that the page noticed the running
  // download by looking again.
  await expect.element(card.getByRole('progressbar')).toBeVisible()
  server.models = [{ ...model, downloaded: true }]
  end()
  await expect.element(status).toHaveTextContent('Model downloaded.')
  // With no model missing any more the whole section is gone, while the message stays, because the
  // status line belongs to the page around it.
  await expect.element(card).not.toBeInTheDocument()
})

test('an update that was looked for can be installed, and says why it can’t', async () => {
  const server = await openSettings()
  const update = { currentVersion: '2.0.0', availableVersion: '2.1.0', unavailableBecause: null }
  // Prepared before the click, so that the check finds version 2.1.0 ready in place of 2.0.0.
  server.replies['POST app/update/check'] = { ...update, state: 'ready' }
  await userEvent.click(tab('About'))
  await userEvent.click(page.getByRole('button', { name: 'Check for updates' }))
  // Takes the last status on the page, since the footer comes after the panels.
  await expect.element(status.last()).toHaveTextContent('Update 2.1.0 is ready to install.')
  server.refuseNext('app/update/install')
  const restart = page.getByRole('tabpanel').getByRole('button', { name: 'Restart to update' })
  await userEvent.click(restart)
  await expect.element(page.getByRole('alert')).toHaveTextContent('No')
  // A refused install must leave the button usable, so that the user can try again.
  await expect.element(restart).toBeEnabled()
})
