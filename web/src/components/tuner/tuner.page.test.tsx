/*
 * Runs the tuner in a browser against a stubbed microphone, from a click or a window event to the
 * words in the readout. The stub plays an oscillator and keeps the tracks it gave out, so the
 * tests also see when the microphone is let go. It has to be in place before the tuner opens,
 * since it replaces the browser's own calls.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { SETTINGS_EVENT, SETUP_PREVIEW_EVENT, sayOnWindow, TUNER_EVENT } from '../../data/windowEvents.ts'
import { madeUpServer } from '../../testing/madeUpServer.ts'
import { openWindow, showWindow } from '../../testing/openWindow.tsx'
import { wireRecording } from '../../testing/recordings.ts'
import { rememberSetupDone } from '../firstUse/onboarding.ts'

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * A locator, looked up anew at each use, so it can be made before the panel exists and still serve
 * after it has closed.
 */
const panel = page.getByRole('dialog', { name: 'Tuner' })
/**
 * A part of the text is enough, so 'A2' leaves figure and hint open. 'A20In tune' is three spans
 * run together: A2, 0 and In tune.
 */
const says = (text: string) => expect.element(panel.getByRole('status')).toHaveTextContent(text)

/** A microphone in front of an instrument with one string, which sounds until the test ends. */
function stubInstrument({ hz = 110, sampleRate = 48_000, isThere = true } = {}) {
  // Shared with the test: isThere is read at each enumeration, so it can be changed midway, and
  // tracks grows with each request.
  const machine = { isThere, tracks: [] as MediaStreamTrack[] }
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockImplementation(async () =>
    machine.isThere ? [{ kind: 'audioinput' } as MediaDeviceInfo] : [],
  )
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => {
    // A context for each request gives each its own track, so one that ended can be told from the
    // one that followed.
    const context = new AudioContext({ sampleRate })
    const heard = new MediaStreamAudioDestinationNode(context)
    const string = new OscillatorNode(context, { frequency: hz })
    string.connect(heard)
    string.start()
    machine.tracks.push(...heard.stream.getTracks())
    return heard.stream
  })
  return machine
}

beforeEach(() => {
  // The first test leaves Open G chosen, which must not carry over into the next.
  localStorage.removeItem('pellucrane.tuner.tuning')
  return () => vi.restoreAllMocks()
})

test('the tuner names the string that sounds, in the tuning that was chosen, until it’s closed', async () => {
  const { tracks } = stubInstrument()
  await openWindow()
  await userEvent.click(button('Tuner'))
  await says('A20In tune')
  await expect.element(panel.getByRole('meter', { name: 'Cents off' })).toHaveAttribute('aria-valuenow', '0')

  await userEvent.click(panel.getByRole('button', { name: 'G3' }))
  // Choosing a string holds the tuner to it, however far off: 1200 · log2(110 / 196) is −1000
  // cents.
  await says('G3−1000Tune up')
  await userEvent.click(panel.getByRole('radio', { name: 'Open G' }))
  // The readout has left G3. Against the 98 Hz of G2, 110 Hz is 200 cents sharp.
  await says('G2+200Tune down')

  await userEvent.keyboard('{Escape}')
  await expect.element(panel).not.toBeInTheDocument()
  // The focus was inside the panel, on the radio button, so closing hands it back.
  expect(document.activeElement).toBe(button('Tuner').element())
  expect(tracks.map(({ readyState }) => readyState)).toEqual(['ended'])
  sayOnWindow(TUNER_EVENT)
  // The choice of tuning outlasts closing.
  await expect.element(panel.getByRole('radio', { name: 'Open G' })).toBeChecked()
})

test('the menu bar’s item opens the tuner in sight of a tester who looks at setup', async () => {
  stubInstrument()
  await openWindow()
  sayOnWindow(SETTINGS_EVENT)
  sayOnWindow(SETUP_PREVIEW_EVENT)
  const preview = page.getByRole('region', { name: 'Setup preview', exact: true })
  await expect.element(preview).toBeVisible()
  sayOnWindow(TUNER_EVENT)
  await says('A2')
  await expect.element(preview).not.toBeInTheDocument()
})

test('Settings close the tuner’s microphone, and the menu bar’s item leads back to the open tuner', async () => {
  const { tracks } = stubInstrument()
  await openWindow()
  await userEvent.click(button('Tuner'))
  await says('A2')
  sayOnWindow(SETTINGS_EVENT)
  await expect.poll(() => tracks.map(({ readyState }) => readyState)).toEqual(['ended'])
  sayOnWindow(TUNER_EVENT)
  await says('A2')
})

test('without an input it says so, and listens as soon as there is one', async () => {
  const machine = stubInstrument({ isThere: false })
  await openWindow()
  await userEvent.click(button('Tuner'))
  await expect.element(panel.getByRole('button', { name: 'Open Sound Settings' })).toBeInTheDocument()
  machine.isThere = true
  // Changing the stub tells nobody, so the event has to follow it.
  navigator.mediaDevices.dispatchEvent(new Event('devicechange'))
  await says('A2')

  // Another input has taken its place.
  navigator.mediaDevices.dispatchEvent(new Event('devicechange'))
  // In the order of the requests: the first track was let go and a second one opened.
  await expect.poll(() => machine.tracks.map(({ readyState }) => readyState)).toEqual(['ended', 'live'])
  await says('A2')
})

test('a window that’s covered stops listening, but waits for what is allowed in System Settings meanwhile', async () => {
  const machine = stubInstrument({ isThere: false })
  await openWindow()
  await userEvent.click(button('Tuner'))
  await expect.element(panel.getByRole('button', { name: 'Open Sound Settings' })).toBeInTheDocument()
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  // Stubbing the getter fires nothing, so the event is sent by hand. The tuner is still waiting
  // for an input here and stays open.
  document.dispatchEvent(new Event('visibilitychange'))
  machine.isThere = true
  // The page still counts as hidden, yet the focus is enough for a waiting tuner to look again.
  window.dispatchEvent(new Event('focus'))
  await says('A2')
  // The same event as before, but now the tuner is listening, so it closes.
  document.dispatchEvent(new Event('visibilitychange'))
  await expect.element(panel).not.toBeInTheDocument()
  expect(machine.tracks.map(({ readyState }) => readyState)).toEqual(['ended'])
})

test('Escape is for the question that lies over the tuner first', async () => {
  stubInstrument()
  await openWindow()
  await userEvent.click(button('Tuner'))
  await userEvent.click(button('Archive this'))
  const question = page.getByRole('alertdialog')
  await expect.element(question).toBeInTheDocument()
  await userEvent.keyboard('{Escape}')
  await expect.element(question).not.toBeInTheDocument()
  await expect.element(panel).toBeInTheDocument()
  // The panel's listener stood aside for the first Escape. With the question gone, this one is its
  // own.
  await userEvent.keyboard('{Escape}')
  await expect.element(panel).not.toBeInTheDocument()
})

test('a low string is heard through the fastest of inputs, too', async () => {
  stubInstrument({ hz: 73.42, sampleRate: 192_000 })
  await openWindow()
  await userEvent.click(button('Tuner'))
  // At 192,000 Hz one period of this note is about 2,615 samples, and the detector needs two in
  // its window, so 4096 samples wouldn't do.
  await says('E2−200Tune up')
})

test('a recording has the microphone to itself', async () => {
  stubInstrument()
  await openWindow()
  await userEvent.click(button('Tuner'))
  await says('A2')
  await userEvent.click(button('Record a Take'))
  await expect.element(panel).not.toBeInTheDocument()
  await expect.element(button('Tuner')).toHaveAttribute('data-tip', 'Tuner (after the recording)')
  // The take not only closed the tuner but also keeps the menu bar's item from opening it.
  sayOnWindow(TUNER_EVENT)
  await expect.element(panel).not.toBeInTheDocument()
  await userEvent.click(button('Stop recording'))
  await expect.element(button('Tuner')).toHaveAttribute('data-tip', 'Tuner')
})

test('whoever is in tune has the record button in sight, however narrow the track is', async () => {
  stubInstrument()
  await page.viewport(800, 560)
  // Put back even if the test fails, so that later tests get their usual width.
  onTestFinished(() => page.viewport(1280, 840))
  await openWindow()
  await userEvent.click(button('Tuner'))
  await expect.element(panel).toBeInTheDocument()
  const record = button('Record a Take').element().getBoundingClientRect()
  expect(panel.element().getBoundingClientRect().left).toBeGreaterThan(record.right)
})

test('the work edition has no tuner', async () => {
  localStorage.setItem('pellucrane.edition', 'work')
  await openWindow()
  // Nobody listens for this event here, since the provider does so only where the edition has a
  // tuner.
  sayOnWindow(TUNER_EVENT)
  await expect.element(button('Tuner')).not.toBeInTheDocument()
  await expect.element(panel).not.toBeInTheDocument()
  localStorage.removeItem('pellucrane.edition')
})

test('while the library can’t be read, the menu bar’s item doesn’t listen behind the user’s back', async () => {
  const { tracks } = stubInstrument()
  const server = madeUpServer([wireRecording({ id: 'A' })])
  server.refuseNext('recordings')
  rememberSetupDone()
  showWindow()
  await expect.element(page.getByRole('heading', { name: 'Couldn’t load Voice Memos' })).toBeVisible()
  sayOnWindow(TUNER_EVENT)
  // The button is there, so it's the failed loading and not the edition that kept the tuner shut.
  await expect.element(button('Tuner')).toBeVisible()
  // Empty, not merely ended: the microphone was never asked for.
  expect(tracks).toEqual([])
})
