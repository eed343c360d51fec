/*
 * Drives the recording controls in a real page, with a stubbed microphone and a made-up server. A
 * test opens a window, presses buttons by their accessible names, and then checks what is shown
 * and often also which requests landed in `server.edits`, in order, as pairs of path and body. The
 * server can hold, refuse or replace a reply, which lets a test stand still in the middle of
 * beginning or saving. A take that is begun is also brought to its end, so that none runs on into
 * the next test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { recordingAudioUrl } from '../../data/api/library.ts'
import { SETTINGS_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { requestNewRecording } from '../../state/newRecordingLatch.ts'
import { openWindow } from '../../testing/openWindow.tsx'
import { wireRecording } from '../../testing/recordings.ts'
import { stubMicrophone } from '../../testing/stubMicrophone.ts'
import { toneUrl } from '../../testing/tone.ts'
import { sharedAudioElement } from '../player/audioRegistry.ts'

// With `spy` the module keeps its real functions and merely makes them mockable, so a test can
// swap the audio address alone.
vi.mock('../../data/api/library.ts', { spy: true })

const button = (name: string) => page.getByRole('button', { name, exact: true })

/** What is recorded in these tests, as soon as it has its place. */
const TAKE_2 = {
  familyId: 'A',
  familyTitle: 'Night drive',
  takeNumber: 2,
  familyPresent: true,
  familyNamed: true,
}

// What `beforeEach` returns is run by Vitest after the test, so the inner function does the
// restoring and nothing happens beforehand.
beforeEach(() => () => vi.restoreAllMocks())

/** The next test has a server of its own, which must know nothing of this take. */
async function stop() {
  await userEvent.click(button('Stop recording'))
  // One button serves for both, so its old name coming back, and no longer disabled, means that
  // the recorder is free again.
  await expect.element(button('Record a Take')).toHaveAttribute('aria-disabled', 'false')
}

// The first word of each case names the stub's flag that is switched off: `isAllowed` leads to the
// step `needs-microphone`, `isThere` to `needs-input`.
test.each([
  ['isAllowed', 'Let Pellucrane use the microphone', 'Open System Settings'],
  ['isThere', 'Plug in or choose a microphone', 'Open Sound Settings'],
] as const)(
  'a microphone without %s is seen to first, and the recording then begins by itself',
  async (missing, title, lead) => {
    const machine = stubMicrophone({ [missing]: false })
    const { server } = await openWindow()
    await userEvent.click(button('Record a Take'))
    await expect.element(page.getByRole('region', { name: title })).toBeInTheDocument()
    await expect.element(button(lead)).toBeInTheDocument()
    await userEvent.click(button('Not now'))
    // The step had taken the place of the record button, so the new button must be given the
    // focus; otherwise the Enter that follows wouldn't reach it.
    await expect.element(button('Record a Take')).toHaveFocus()
    await userEvent.keyboard('{Enter}')
    await expect.element(button(lead)).toBeInTheDocument()
    expect(server.edits).toEqual([])

    machine[missing] = true
    window.dispatchEvent(new Event('focus'))
    await expect.element(button('Stop recording')).toBeInTheDocument()
    expect(server.edits[0]).toEqual([
      'recordings/A/takes',
      { sampleRate: 48_000, channels: 2, inputName: expect.any(String) },
    ])
    await stop()
  },
)

test('who goes to another track no longer waits for the microphone: nothing is recorded unasked', async () => {
  const machine = stubMicrophone({ isThere: false })
  const { server } = await openWindow({}, [wireRecording({ id: 'A' }), wireRecording({ id: 'B' })])
  const open = (id: string) => userEvent.click(document.querySelector(`[data-id="${id}"]`) as HTMLElement)
  await open('A')
  await userEvent.click(button('Record a Take'))
  await expect.element(button('Open Sound Settings')).toBeInTheDocument()
  // Opening B ends the waiting on A: `RecordTake` has `dismiss` as the cleanup of an effect, which
  // runs as soon as the step is no longer shown.
  await open('B')
  machine.isThere = true
  window.dispatchEvent(new Event('focus'))
  await open('A')
  await expect.element(button('Record a Take')).toHaveAttribute('aria-disabled', 'false')
  expect(server.edits).toEqual([])
})

test('a recording that cannot begin says why, until the next one does', async () => {
  stubMicrophone()
  const { server, says } = await openWindow()
  server.refuseNext('recordings/A/takes')
  await userEvent.click(button('Record a Take'))
  await says('The recording couldn’t begin. No')
  server.isGone = true
  await userEvent.click(button('Record a Take'))
  await says('The recording couldn’t begin. Quit Pellucrane and open it again.')
  server.isGone = false
  await userEvent.click(button('Record a Take'))
  await expect.element(button('Stop recording')).toBeInTheDocument()
  expect(document.body.textContent).not.toContain('couldn’t begin')
  await stop()
})

test('while one track is recorded, others wait and the panel stays with it', async () => {
  stubMicrophone()
  await openWindow({}, [wireRecording({ id: 'A' }), wireRecording({ id: 'B', suggestedTitle: 'Harbour' })])
  await userEvent.click(button('Record a Take'))
  await expect.element(button('Stop recording')).toBeInTheDocument()
  await userEvent.click(document.querySelector('[data-id="B"]') as HTMLElement)
  // Two ways to leave are tried, the click on B and then a blank track. Neither moves the panel
  // during the take; afterwards B opens, although the other request came later.
  requestNewRecording()
  await expect.element(page.getByRole('heading', { name: 'Night drive' })).toBeInTheDocument()
  await stop()
  await expect.element(page.getByRole('heading', { name: 'Harbour' })).toBeInTheDocument()
})

test('a recorded track stays for whoever types on it, though another one was clicked meanwhile', async () => {
  stubMicrophone()
  await openWindow({}, [wireRecording({ id: 'A' }), wireRecording({ id: 'B', suggestedTitle: 'Harbour' })])
  await userEvent.click(button('Record a Take'))
  await expect.element(button('Stop recording')).toBeInTheDocument()
  await userEvent.click(document.querySelector('[data-id="B"]') as HTMLElement)
  await userEvent.click(page.getByLabelText('Lyrics, click to edit'))
  await userEvent.keyboard('Low ')
  const words = document.activeElement
  // As one that ends by itself.
  button('Stop recording')
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true }))
  // The dispatched click, unlike one by the user, leaves the focus where it is, so `tide` goes
  // wherever the app has left the focus once the take is over.
  await expect.element(button('Record a Take')).toHaveAttribute('aria-disabled', 'false')
  await userEvent.keyboard('tide')
  expect(document.activeElement).toBe(words)
  expect(words?.textContent).toBe('Low tide')
  await expect.element(page.getByRole('heading', { name: 'Night drive' })).toBeInTheDocument()
})

test('the way back to what is recorded leads to its Stop', async () => {
  stubMicrophone()
  await openWindow()
  await userEvent.click(button('Record a Take'))
  await expect.element(button('Stop recording')).toBeInTheDocument()
  sayOnWindow(SETTINGS_EVENT)
  await userEvent.click(page.getByTitle('Go to the track being recorded'))
  await expect.element(button('Stop recording')).toHaveFocus()
  await stop()
})

test.each([
  ['Record a Take', 'Stop recording'],
  ['Tuner', 'E2'],
])('a track that repeats is silent after “%s”, however near its end it was', async (listen, shown) => {
  stubMicrophone()
  // A quarter of a second, repeated, is at its end again and again, so the pause is likely to come
  // close to the moment when the repeat starts it anew.
  vi.mocked(recordingAudioUrl).mockReturnValue(toneUrl(0.25))
  await openWindow({}, [wireRecording({ id: 'A', durationSeconds: 0.25 })])
  const audio = sharedAudioElement()
  await userEvent.click(button('Repeat recording'))
  await userEvent.click(button('Play recording'))
  // Without waiting for playback, the check for silence below would also pass for a track that
  // never began to play.
  await expect.poll(() => audio.paused).toBe(false)
  await userEvent.click(button(listen))
  await expect.element(button(shown)).toBeInTheDocument()
  expect(audio.paused).toBe(true)
  if (listen !== 'Tuner') await stop()
})

test.each(['the list', 'the effects', 'the menu'])(
  'Space ends a recording and plays nothing into it, also as that begins and is saved (in %s)',
  async (place) => {
    stubMicrophone()
    vi.mocked(recordingAudioUrl).mockReturnValue(toneUrl(60))
    const { server } = await openWindow()
    // Each hold keeps the reply to a coming request back until the returned function is called, so
    // Space can be pressed before the recording has begun and again while it is saved. The take's
    // id is `take:1`, with its colon encoded in the path.
    const begin = server.holdNext('recordings/A/takes')
    const save = server.holdNext('takes/take%3A1/finish')
    const playsNot = () => expect.element(button('Play recording')).toHaveAttribute('aria-pressed', 'false')
    await userEvent.click(button('Record a Take'))
    // The place decides what was used last before Space: a switch that has the focus would
    // normally take that key for itself. For the list nothing is done, and the focus stays where
    // the click on the record button left it.
    if (place === 'the effects') {
      await userEvent.click(button('Effects'))
      await userEvent.click(page.getByRole('switch', { name: 'Reverb' }))
    }
    if (place === 'the menu') {
      await userEvent.click(button('Memo actions'))
      await userEvent.keyboard('{Escape}')
    }
    // Space while the start is pending neither plays nor calls the recording off: Stop still
    // appears once the reply is let go.
    await userEvent.keyboard(' ')
    await playsNot()
    begin()
    await expect.element(button('Stop recording')).toBeInTheDocument()
    await userEvent.keyboard(' ')
    await expect.element(button('Saving the take')).toBeInTheDocument()
    await userEvent.keyboard(' ')
    await playsNot()
    save()
    await expect.element(button('Record a Take')).toHaveAttribute('aria-disabled', 'false')
    await userEvent.keyboard(' ')
    await expect.element(button('Play recording')).toHaveAttribute('aria-pressed', 'true')
  },
)

test('the next take can begin as soon as the last one has its place, though that is still being encoded', async () => {
  stubMicrophone()
  const { server } = await openWindow()
  // The returned function is dropped, so this request stays unanswered and its reply can't be what
  // frees the button.
  server.holdNext('takes/take%3A1/finish')
  await userEvent.click(button('Record a Take'))
  await expect.element(button('Stop recording')).toBeInTheDocument()
  await expect.poll(() => server.edits.length).toBeGreaterThan(1)
  await userEvent.click(button('Stop recording'))
  await expect.element(button('Saving the take')).toBeInTheDocument()
  const take = wireRecording({ id: 'take:1', suggestedTitle: 'Night drive — Take 2' })
  server.recordings = [...server.recordings, take]
  await expect.poll(() => server.edits.at(-1)).toEqual(['takes/take%3A1/finish', null])
  await expect.element(button('Saving the take')).toBeInTheDocument()
  // Until now the take was listed without `takeOf`, and the button went on saving. Having its
  // place as Take 2 is enough to free it, while the finish request still hangs.
  server.recordings = server.recordings.map((known) =>
    known === take ? { ...known, takeOf: TAKE_2 } : known,
  )
  await expect.element(page.getByRole('tab', { name: 'Take 2' })).toBeInTheDocument()
  await expect.element(button('Record a Take')).toHaveAttribute('aria-disabled', 'false')
})

test('a recording that ends by itself leaves whoever types in their field', async () => {
  stubMicrophone()
  const { server, says } = await openWindow()
  await userEvent.click(button('Record a Take'))
  await expect.poll(() => server.edits.length).toBeGreaterThan(1)
  const search = page.getByRole('textbox', { name: 'Search' })
  await userEvent.click(search)
  server.recordings = [...server.recordings, wireRecording({ id: 'take:1', takeOf: TAKE_2 })]
  server.replies['POST takes/take%3A1/finish'] = { saved: {} }
  // This reply to the next piece of sound is what ends the recording, without a press of Stop.
  server.replies['POST takes/take%3A1/audio'] = { code: 'take_full' }
  await says('The last recording ended early')
  await expect.element(page.getByRole('tab', { name: 'Take 2' })).toBeInTheDocument()
  // By then the new take would have the focus.
  await new Promise(requestAnimationFrame)
  expect(document.activeElement).toBe(search.element())
})

test('a family that is full records no more takes', async () => {
  // No microphone is stubbed, since no recording begins: with 7 takes used the button has nothing
  // to do, and says so by `aria-disabled`, its label and a note.
  await openWindow({}, [wireRecording({ id: 'A', familyTakesUsed: 7 })])
  await expect.element(button('This track has its 7 takes')).toHaveAttribute('aria-disabled', 'true')
  await expect.element(page.getByText("7 takes — that's the limit")).toBeInTheDocument()
})
