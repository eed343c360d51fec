/*
 * Tests the blank track for a new recording in a real browser page, with the server's answers
 * stubbed. Each test opens the window, asks for a new recording, then types, clicks or records,
 * and checks the words in the field and the requests that reached the server. Several tests have
 * the server refuse the words, so that they remain a draft while the test goes on, and clear local
 * storage afterwards.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { SETTINGS_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { requestNewRecording } from '../../state/newRecordingLatch.ts'
import { openWindow } from '../../testing/openWindow.tsx'
import { wireRecording } from '../../testing/recordings.ts'
import { stubMicrophone } from '../../testing/stubMicrophone.ts'

/**
 * A locator is looked up anew at each use, so it can be made before the field is on the page.
 */
const words = page.getByRole('textbox', { name: 'Lyrics' })
const heading = (name: string) => page.getByRole('heading', { name, exact: true })

test('the blank track opens over any other, and is left for that one or for what was typed', async () => {
  const { server } = await openWindow()
  await userEvent.click(document.querySelector('[data-id="B"]') as HTMLElement)
  requestNewRecording()
  await expect.element(heading('New Recording')).toBeInTheDocument()
  await expect.element(page.getByRole('button', { name: 'Record', exact: true })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(heading('Night drive')).toBeInTheDocument()
  // The track that was open before is still the selected one in the list.
  expect(document.querySelector('[data-id="B"]')?.ariaPressed).toBe('true')

  requestNewRecording()
  await userEvent.fill(words, 'Low tide')
  await userEvent.keyboard('{Escape}')
  await expect.element(heading('Low tide')).toBeInTheDocument()
  // Leaving the blank track empty saved nothing; only the typed words made a request.
  expect(server.edits).toHaveLength(1)
})

test('whoever simply types on the blank track writes its words, whatever was heard or clicked before', async () => {
  const { server } = await openWindow()
  onTestFinished(() => localStorage.clear())
  // With the save refused, the draft can't turn into a track in the middle of the typing.
  server.replies['POST new-note'] = Response.json({ error: 'No' }, { status: 400 })
  await userEvent.click(document.querySelector('[data-id="B"]') as HTMLElement)
  await userEvent.keyboard(' ')
  requestNewRecording()
  const record = page.getByRole('button', { name: 'Record', exact: true })
  await expect.element(record).toHaveFocus()
  // This space presses no letter into the words: the field holds just "Low" further down.
  await userEvent.keyboard(' ')
  await userEvent.click(page.getByRole('button', { name: 'Tuner' }))
  await userEvent.click(page.getByRole('radio', { name: 'DADGAD' }))
  // The focus was last on a control of the tuner, yet the letters must reach the lyrics.
  await userEvent.keyboard('Low')
  await expect.element(words).toHaveValue('Low')
  // Clicking the heading takes the focus out of the field; what is typed next must still be added
  // at the end, its leading space included.
  await userEvent.click(heading('New Recording'))
  await userEvent.keyboard(' tide')
  await expect.element(words).toHaveValue('Low tide')
  await userEvent.click(heading('New Recording'))
  // Enter counts as typing, too, and becomes a line break.
  await userEvent.keyboard('{Enter}We wait')
  await expect.element(words).toHaveValue('Low tide\nWe wait')

  // Going to the settings and back must keep the draft and return the focus to Record. The "s"
  // then makes "waits" of the last word.
  sayOnWindow(SETTINGS_EVENT)
  await userEvent.click(page.getByRole('main').getByRole('button', { name: 'Back to Pellucrane' }))
  await expect.element(record).toHaveFocus()
  await userEvent.keyboard('s')
  await expect.element(words).toHaveValue('Low tide\nWe waits')
})

test('words that the server refuses stay in the field, and nothing is recorded on older ones', async () => {
  const { server, says } = await openWindow()
  // The words would also be saved by themselves, and it's one save that is refused here.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  requestNewRecording()
  await userEvent.fill(words, 'Low tide')
  // Just one request is refused, the one that Record sends for the words before it would start.
  server.refuseNext('new-note')
  await userEvent.click(page.getByRole('button', { name: 'Record', exact: true }))
  await says('Not saved yet: No')
  await expect.element(words).toHaveValue('Low tide')
  // No request for a new recording followed the refused words.
  expect(server.edits.map((edit) => (edit as string[])[0])).toEqual(['new-note'])
  localStorage.clear()
})

test('a recording that waits for a microphone isn’t told as one that runs', async () => {
  // An empty list of devices stands for a computer without any microphone.
  const devices = vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue([])
  onTestFinished(() => devices.mockRestore())
  await openWindow()
  requestNewRecording()
  await userEvent.click(page.getByRole('button', { name: 'Record', exact: true }))
  await expect.element(heading('Plug in or choose a microphone')).toBeInTheDocument()
  // The track must go on saying that it has no audio while the step to plug in a microphone is
  // shown.
  await expect.element(page.getByRole('region', { name: 'No audio yet' })).toHaveTextContent('No audio yet')
})

test('whatever words the blank track still holds, it has the Stop of a recording on another track', async () => {
  stubMicrophone()
  onTestFinished(() => void vi.restoreAllMocks())
  // The recording is made on this existing track, while the refused words stay on the blank one.
  const { server } = await openWindow({}, [wireRecording({ id: 'note:1' })])
  onTestFinished(() => localStorage.clear())
  server.replies['POST new-note'] = Response.json({ error: 'No' }, { status: 400 })
  server.replies['POST new-recording'] = { id: 'take:1' }
  requestNewRecording()
  await userEvent.fill(words, 'Low tide')
  await userEvent.click(document.querySelector('[data-id="note:1"]') as HTMLElement)
  await userEvent.click(page.getByRole('button', { name: 'Record', exact: true }))
  // Found anew for the click below, which therefore presses the button as it's shown on the blank
  // track.
  const stop = page.getByRole('button', { name: 'Stop recording' })
  await expect.element(stop).toBeInTheDocument()

  sayOnWindow(SETTINGS_EVENT)
  await userEvent.click(page.getByTitle('Go to the track being recorded'))
  await expect.element(words).toHaveValue('Low tide')
  await userEvent.click(stop)
  // The request is sent some time after the click, so the list is polled. The colon of the id is
  // escaped in the path.
  await expect.poll(() => server.edits).toContainEqual(['takes/take%3A1/finish', null])
})
