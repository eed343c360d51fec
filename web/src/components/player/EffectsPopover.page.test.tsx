/*
 * Opens the effects of a track in a real browser, works them by mouse and keyboard, and looks at
 * the page, the live effects and what the server was sent. The tests share openEffects, which
 * loads the stored effects, mounts the popover within its providers and takes it away afterwards.
 * What recordingEffects and heldAudio hold lives outside the mounted tree, so each test opens a
 * recording id of its own.
 */
import '../../styles/index.css'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { FLAT_EFFECTS } from '../../data/effects/effectSettings.ts'
import { LibraryProvider } from '../../state/library.tsx'
import { SettingsProvider } from '../../state/settings.tsx'
import { madeUpServer } from '../../testing/madeUpServer.ts'
import { TakeRecorderProvider } from '../recording/TakeRecorderProvider.tsx'
import { EffectsPopover } from './EffectsPopover.tsx'
import { heldAudio, NO_AUDIO } from './heldAudio.ts'
import { currentEffects } from './liveEffects.ts'
import { recordingEffects } from './recordingEffects.ts'

const button = (name: string) => page.getByRole('button', { name, exact: true })
const effect = (name: string) => page.getByRole('switch', { name })
/**
 * Fader puts the value into the slider's name, so finding a slider by name checks its dB too.
 */
const slider = (name: string) => page.getByRole('slider', { name, exact: true })
const panel = page.getByRole('dialog', { name: 'Effects' })

/** The effects of a track beside its player, opened. */
async function openEffects(recordingId: string) {
  const server = madeUpServer([])
  // Until the effects are loaded, TrackEffectsPanel keeps its whole fieldset disabled.
  await recordingEffects.load()
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  onTestFinished(() => {
    root.unmount()
    place.remove()
  })
  root.render(
    <SettingsProvider>
      <LibraryProvider>
        <TakeRecorderProvider>
          <EffectsPopover recordingId={recordingId}>
            <p>The player</p>
          </EffectsPopover>
        </TakeRecorderProvider>
      </LibraryProvider>
    </SettingsProvider>,
  )
  await userEvent.click(button('Effects'))
  await expect.element(panel).toBeVisible()
  return server
}

test('what is switched on is kept, until Reset takes it away', async () => {
  const server = await openEffects('A')
  const kept = () => server.edits.at(-1)
  await expect.element(button('Reset')).toBeDisabled()
  await userEvent.click(effect('Compressor'))
  await expect.element(button('Reset')).toBeEnabled()
  // Only compEnabled is compared; other settings may be sent along with it.
  await expect.poll(kept).toMatchObject(['recording-effects', { set: { A: { compEnabled: true } } }])
  await userEvent.click(button('Reset'))
  await expect.element(effect('Compressor')).not.toBeChecked()
  await expect.element(button('Reset')).toBeDisabled()
  await expect.element(button('Reset')).toHaveFocus()
  // Null takes the place of the track's whole entry, rather than a set of flat values.
  await expect.poll(kept).toMatchObject(['recording-effects', { set: { A: null } }])
})

test('a curve has its preset’s name until a band is moved', async () => {
  await openEffects('B')
  await userEvent.click(button('Equalizer'))
  const curve = page.getByLabelText('Equalizer curve preset')
  await expect.element(curve).toBeDisabled()
  await userEvent.click(effect('Equalizer'))
  // These gains match no preset, so matchEqPreset answers null and the extra option is shown.
  await expect.element(curve).toHaveDisplayValue('Custom')
  await userEvent.selectOptions(curve, 'Voice')
  await expect.element(slider('60 band, -8 dB')).toBeVisible()
  await expect.element(curve).toHaveDisplayValue('Voice')
  // Focused without a click, which could move the slider by itself.
  slider('60 band, -8 dB').element().focus()
  // One step of 1 dB, from -8 to -7, which also changes the name the slider is found by.
  await userEvent.keyboard('{ArrowUp}')
  await expect.element(slider('60 band, -7 dB')).toBeVisible()
  await expect.element(curve).toHaveDisplayValue('Custom')
})

test('the player stays within reach; a press elsewhere and Escape close the effects', async () => {
  await openEffects('C')
  // The player is inside the popover's own element, so the press doesn't count as one elsewhere.
  await userEvent.click(page.getByText('The player'))
  await expect.element(panel).toBeVisible()
  await userEvent.click(document.documentElement, { position: { x: 5, y: 800 } })
  await expect.element(panel).not.toBeInTheDocument()

  await userEvent.click(button('Effects'))
  // Brings the focus into the panel. Only from there does Escape hand it back to the button.
  await userEvent.click(effect('Reverb'))
  await userEvent.keyboard('{Escape}')
  await expect.element(panel).not.toBeInTheDocument()
  expect(document.activeElement).toBe(button('Effects').element())
})

test('what plays sounds like itself again once the effects of another track are closed', async () => {
  recordingEffects.set(['playing'], { ...FLAT_EFFECTS, masterDb: -6 })
  heldAudio.set({ ...NO_AUDIO, id: 'playing' })
  onTestFinished(() => heldAudio.set(NO_AUDIO))
  await openEffects('E')
  expect(currentEffects()).toEqual(FLAT_EFFECTS)
  await userEvent.keyboard('{Escape}')
  // Polled, because the panel is unmounted only after its fade, and the effects of the held
  // recording return with that.
  await expect.poll(() => currentEffects().masterDb).toBe(-6)
})

test('the panel’s scroll bar leaves room for all of the equalizer', async () => {
  await openEffects('D')
  await userEvent.click(button('Equalizer'))
  const frame = panel.element() as HTMLElement
  // As wide as a thin one. The browser of the tests draws none.
  frame.style.borderRightWidth = '12px'
  const desk = frame.querySelector('.desk')
  // scrollWidth would be the larger of the two if anything hung over the side.
  expect(desk?.scrollWidth).toBe(desk?.clientWidth)
})
