/*
 * Drives the whole window in a browser against a made-up server, and checks both what the user
 * sees and what the server was sent. The tests begin with openWindow, but for the last, which
 * needs its replies in place before the window is shown. Where the server goes away, only the
 * timeout functions are faked, and they are moved on by hand until the window finds it again.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { rememberSetupDone } from './components/firstUse/onboarding.ts'
import { storeAppName } from './data/appName.ts'
import { madeUpServer } from './testing/madeUpServer.ts'
import { openWindow, showWindow } from './testing/openWindow.tsx'
import { wireRecording } from './testing/recordings.ts'

test('the archive question can be told not to come again', async () => {
  const { server, hasRows } = await openWindow()
  await userEvent.keyboard('{Delete}')
  await userEvent.click(page.getByRole('checkbox'))
  await userEvent.keyboard('{Enter}')
  await hasRows(1)
  // One Enter does both: it archives the row and saves the ticked choice.
  await expect.poll(() => server.settings).toEqual({ askBeforeArchiving: false })
})

test('while the server is away the library stays, and what was archived meanwhile is saved afterwards', async () => {
  const { server, hasRows, says } = await openWindow({ askBeforeArchiving: false })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  server.isGone = true
  await userEvent.keyboard('{Delete}')
  await says('server has stopped')
  // The row goes although the server can't be told yet; the server's own list follows once it's
  // back.
  await hasRows(1)
  server.isGone = false
  await vi.advanceTimersByTimeAsync(3000)
  await says('up to date again')
  await expect.poll(() => server.recordings.map(({ deleted }) => deleted)).toEqual([true, false])
  await hasRows(1)
})

test('a server that comes back isn’t said to have all that it had refused before', async () => {
  const { server, says } = await openWindow()
  // A refusal comes from a server that is there, so its return later is no proof that this label
  // was saved.
  server.refuseNext('recordings/labels')
  await userEvent.click(page.getByRole('button', { name: 'Keep this recording' }))
  await says('wasn’t saved')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  server.isGone = true
  window.dispatchEvent(new Event('focus'))
  await says('server has stopped')
  server.isGone = false
  await vi.advanceTimersByTimeAsync(3000)
  await says('wasn’t saved')
})

test('a title is renamed only when it says something else', async () => {
  const { server } = await openWindow()
  // Trimmed, the first is the old title and the second is empty, so neither may be sent. The third
  // arrives as “Day drive”, without its space.
  for (const typed of [' Night drive  ', '  ', 'Day drive ']) {
    await userEvent.click(page.getByRole('button', { name: 'Night drive', exact: true }))
    await userEvent.fill(page.getByLabelText('Edit title'), typed)
    await userEvent.keyboard('{Enter}')
  }
  await expect.poll(() => server.edits).toEqual([['recordings/A/title', { title: 'Day drive' }]])
})

test('quiet mode hides the library and its dates, and stays under the pointer', async () => {
  await openWindow()
  const toggle = () => page.getByRole('button', { name: /^Quiet mode/ })
  const before = toggle().element().getBoundingClientRect()
  await userEvent.click(toggle())
  await expect.element(page.getByRole('button', { name: 'All dates' })).not.toBeInTheDocument()
  // The whole rectangle is compared, so the button may neither move nor change its size.
  expect(toggle().element().getBoundingClientRect()).toEqual(before)
})

test('a tooltip goes when its button is pressed by a key, which may change what it does', async () => {
  await openWindow()
  const button = page.getByRole('button', { name: /^Switch to/ }).element() as HTMLElement
  await userEvent.keyboard('{Tab}')
  button.focus()
  await expect.element(page.getByRole('tooltip')).toBeInTheDocument()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('tooltip')).not.toBeInTheDocument()
})

test('Pro goes by its own name wherever it sends people to System Settings, and has nothing for songwriters', async () => {
  // The app's name and what is stored outlast a test, so the usual name is put back for those that
  // follow.
  onTestFinished(() => {
    localStorage.clear()
    storeAppName('Pellucrane')
  })
  const server = madeUpServer([wireRecording({ id: 'A', tags: ['spoken', 'guitar'] })])
  const pro = { 'GET edition': { edition: 'work', appName: 'Pellucrane Pro' } }
  server.replies = {
    ...pro,
    // A getter, so that each reading makes a new Response: the body of one can be read only once.
    get 'GET recordings'() {
      return Response.json({ error: 'permission denied' }, { status: 500 })
    },
  }
  rememberSetupDone()
  showWindow()
  const notice = page.getByRole('main')
  await expect.element(notice).toHaveTextContent('Pellucrane Pro needs Full Disk Access')
  await expect.element(notice).toHaveTextContent('switch Pellucrane Pro on under Privacy & Security')

  // With the failing reply gone, the notice has to give way without a click.
  server.replies = pro
  await expect.element(page.getByRole('img', { name: 'Music idea' })).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Pellucrane Pro menu' })).toBeVisible()
  // This doesn't wait, so the absence counts only because the other icon has been seen first.
  expect(page.getByRole('img', { name: 'Lyric idea' }).elements()).toEqual([])
})
