/*
 * Drives the phone sync section of the settings in a real browser page, with the server's replies
 * set by each test. A helper fakes the timers, opens the tab and returns a function that changes
 * what the server will tell next. The tests set that news before the click or the passing of time
 * that makes the section ask for it. They check the words on the page, and then what was saved.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ContainerStatus } from '#shared/containerSync.ts'
import { SETTINGS_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { requestSettingsTab } from '../../state/settingsTabs.ts'
import { openWindow } from '../../testing/openWindow.tsx'
import { syncPass, syncStatus } from '../../testing/syncStatus.ts'

// The sync tab draws this section only when the phoneSync flag is on, so the flag is forced here.
// The other flags keep their real values.
vi.mock(import('../../data/betaScope.ts'), async (load) => {
  const { BETA_SCOPE } = await load()
  return { BETA_SCOPE: { ...BETA_SCOPE, phoneSync: true } }
})

/**
 * The state of having no folder: nothing configured, nothing found and nothing read.
 */
const UNSET = { availability: 'unset', configuredPath: null, resolvedPath: null, readAt: null } as const

const section = page.getByRole('region', { name: 'Sync with iPhone' })
const button = (name: string) => section.getByRole('button', { name, exact: true })
const path = section.getByRole('textbox', { name: 'Sync folder path' })

async function openSync(news: Partial<ContainerStatus>) {
  // Faked before the window opens, so that timeouts set from then on run only when a test advances
  // them. Only these two are faked; other clocks go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Registered at once, so the real timers come back even when the test fails halfway.
  onTestFinished(() => void vi.useRealTimers())
  const { server } = await openWindow()
  // Both replies are cut from one status, so the progress and the full status can't contradict
  // each other. The status is returned for tests that need it as a reply of their own.
  const tell = (next: Partial<ContainerStatus>) => {
    const status = syncStatus(next)
    const { progress, lastPass, lastError } = status
    server.replies['GET sync/container'] = status
    server.replies['GET sync/progress'] = { progress, lastPass, lastError }
    return status
  }
  // Has to come before the tab is opened, or the section's first question would find no answer
  // set.
  tell(news)
  requestSettingsTab('sync')
  sayOnWindow(SETTINGS_EVENT)
  await expect.element(section).toHaveTextContent('This Mac')
  return { server, tell }
}

test('a folder that was typed is read, and one that is refused stays in its field', async () => {
  const { server, tell } = await openSync(UNSET)
  await expect.element(button('Sync from phone')).toBeDisabled()
  server.refuseNext('settings')
  await userEvent.fill(path, '/nowhere')
  // Leaving the field is what saves the path; further down, Enter does the same.
  await userEvent.keyboard('{Tab}')
  await expect.element(section.getByRole('alert')).toHaveTextContent('No')
  // A refused path isn't put back to the old one, so the user can correct what was typed.
  await expect.element(path).toHaveValue('/nowhere')

  tell({ readAt: null })
  // The spaces around it are trimmed: the field then shows /shared, and that is what reaches the
  // server.
  await userEvent.fill(path, ' /shared ')
  await userEvent.keyboard('{Enter}')
  await expect.element(section).toHaveTextContent('Folder set. Reading it now.')
  await expect.element(path).toHaveValue('/shared')
  // Leaving the field after Enter must not save the same path twice; the edits at the end hold
  // /shared once.
  await userEvent.keyboard('{Tab}')
  // The pass was over before anybody saw it.
  tell({ lastPass: syncPass() })
  // A path half typed while the status is asked for again. The news has to arrive without
  // overwriting it.
  await userEvent.fill(path, '/sha')
  // Moves the faked timeouts on by four seconds, enough for the section to ask again and learn of
  // the pass.
  await vi.advanceTimersByTimeAsync(4000)
  await expect.element(section).toHaveTextContent('12 recordings from 1 device.')
  await expect.element(path).toHaveValue('/sha')

  tell(UNSET)
  await userEvent.fill(path, '')
  await userEvent.keyboard('{Tab}')
  await expect.element(section).toHaveTextContent('Folder cleared — back to the iCloud container.')
  // The half-typed /sha is missing here, since it was replaced before the field was left. The
  // emptied field is sent as null.
  expect(server.edits).toEqual([
    ['settings', { syncContainerPath: '/nowhere' }],
    ['settings', { syncContainerPath: '/shared' }],
    ['settings', { syncContainerPath: null }],
  ])
})

test('Pro shares no folder until one is chosen, and says so', async () => {
  // Set before the window opens, and removed whatever the outcome, so that later tests don't run
  // under this edition.
  localStorage.setItem('pellucrane.edition', 'work')
  onTestFinished(() => localStorage.removeItem('pellucrane.edition'))
  const { server, tell } = await openSync({ ...UNSET, defaultPath: '' })
  await expect.element(section).toHaveTextContent('until then nothing is exchanged')
  await expect.element(section).toHaveTextContent('Nothing is exchanged until you choose one here')
  // With no default folder there is no folder row at all, and so no mark beside it.
  await expect.element(section).not.toHaveTextContent('(default)')
  server.replies['POST dialog/folder'] = { path: '/Work' }
  // Told before the click, because the section reads its status again once the folder is saved.
  tell({ configuredPath: '/Work', defaultPath: '' })
  await userEvent.click(button('Choose folder…'))
  await expect.element(path).toHaveValue('/Work')
  tell({ ...UNSET, defaultPath: '' })
  await userEvent.click(button('Clear'))
  await expect.element(section).toHaveTextContent('Folder cleared. Nothing is exchanged until')
})

test('the folder is read when the user asks, and not at all once it’s switched off', async () => {
  const { server, tell } = await openSync({})
  // Holds the scan's answer, so that the button can be seen while the reading goes on.
  const answer = server.holdNext('sync/container/scan')
  // The same status answers the scan and the questions that follow it, so the finished pass stays
  // on the page.
  server.replies['POST sync/container/scan'] = tell({ lastPass: syncPass() })
  await userEvent.click(button('Sync from phone'))
  await expect.element(button('Reading…')).toBeDisabled()
  // The button is disabled for the user but must keep the focus, or someone at the keyboard would
  // lose their place.
  await expect.element(button('Reading…')).toHaveFocus()
  answer()
  await expect
    .element(section)
    .toHaveTextContent('Read 100 op(s) from 1 device(s). 12 recording(s), 10 with audio.')

  tell({ lastError: { at: 'once', trigger: 'manual', message: 'Unreadable' } })
  // The scan itself is refused while the status carries an older error, so both must show: one as
  // an alert, one in the card.
  server.refuseNext('sync/container/scan')
  await userEvent.click(button('Sync from phone'))
  await expect.element(section.getByRole('alert')).toHaveTextContent('No')
  // The error line and its message are neighbouring paragraphs, hence no space between "manual"
  // and "Unreadable".
  await expect.element(section).toHaveTextContent('Last error · once · manualUnreadable')

  // The status has to agree with the switch before it is clicked, as the button's state is checked
  // right after.
  tell({ enabled: false, availability: 'disabled' })
  await userEvent.click(section.getByRole('checkbox'))
  await expect.element(section.getByRole('checkbox')).not.toBeChecked()
  await expect.element(button('Sync from phone')).toBeDisabled()
  expect(server.settings).toEqual({ syncContainerEnabled: false })
})

test('a folder can be chosen, or left as it is', async () => {
  const { server, tell } = await openSync({})
  // A null path is a dialog closed without a choice: the button comes back and nothing is saved.
  server.replies['POST dialog/folder'] = { path: null }
  await userEvent.click(button('Change folder…'))
  await expect.element(button('Change folder…')).toBeEnabled()
  server.replies['POST dialog/folder'] = { path: '/Songs' }
  tell({ configuredPath: '/Songs' })
  await userEvent.click(button('Change folder…'))
  await expect.element(path).toHaveValue('/Songs')
  // Both dialogs open at the folder in use, which is still /shared the second time because the
  // first choice came to nothing.
  const asked = [
    'dialog/folder',
    { title: 'Choose the folder your phone syncs into', defaultPath: '/shared' },
  ]
  // Two dialogs, but a single saved path, from the one that was answered.
  expect(server.edits).toEqual([asked, asked, ['settings', { syncContainerPath: '/Songs' }]])
})
