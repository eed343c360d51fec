/*
 * Tests the step with the profile and the terms in a browser page, against a made-up server that
 * records each edit. Frame plays the part of the wizard: it reads the settings, hands them down
 * and reads them again when the step asks. openStep catches the gate that the step sets, so a test
 * can ask whether Next is open and press it without any wizard buttons.
 */
import '../../styles/index.css'
import { useEffect, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { SettingsResponse, StoredSettings } from '#shared/settings.ts'
import { fetchSettings } from '../../data/api/settings.ts'
import { TERMS_ACCEPTANCE } from '../../data/terms.ts'
import { madeUpServer } from '../../testing/madeUpServer.ts'
import type { SetupStepData, StepGate } from './setupStepData.ts'
import { TermsAndProfileStep } from './TermsAndProfileStep.tsx'

const email = page.getByRole('textbox', { name: 'Email' })
const agreement = page.getByRole('checkbox')

/** Reads the settings as the wizard does, long before this step. */
function Frame(frame: Pick<SetupStepData, 'onError' | 'setStepGate'>) {
  // Null until the first read, and the step isn't drawn before that, so it finds the stored
  // profile on its first render.
  const [settings, setSettings] = useState<SettingsResponse | null>(null)
  const refresh = () => fetchSettings().then(setSettings)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, as the wizard comes up
  useEffect(() => void refresh(), [])
  const data = { ...frame, settings, refresh, summary: null, summaryError: null, fdaOk: false }
  return settings && <TermsAndProfileStep data={data} />
}

/**
 * Stores the given settings before the first render, and resolves once the email field can be
 * seen.
 */
async function openStep(stored: StoredSettings = {}) {
  const server = madeUpServer([])
  server.settings = stored
  let gate: StepGate | null = null
  const onError = vi.fn()
  // Keeps the latest gate, as the step sets a new one whenever its readiness changes.
  const setStepGate = (next: StepGate | null) => {
    gate = next
  }

  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  onTestFinished(() => {
    root.unmount()
    place.remove()
    // Checked after unmounting: a step that goes must take its gate back, or it would rule over
    // the next one.
    expect(gate).toBeNull()
  })
  root.render(<Frame onError={onError} setStepGate={setStepGate} />)
  await expect.element(email).toBeVisible()
  return {
    server,
    onError,
    // Polled, since the step sets its gate in an effect.
    mayGoOn: (ready: boolean) => expect.poll(() => gate?.ready).toBe(ready),
    // Looks the gate up at the moment of the press, so it isn't one from an earlier render.
    pressNext: () => gate?.beforeNext(),
  }
}

test('an email address and the terms open the way, and each is saved once', async () => {
  // The stored phone number has to come back in the saved profile, because the profile is sent
  // whole.
  const { server, mayGoOn, pressNext } = await openStep({ profile: { firstName: '', phone: '555-0109' } })
  await mayGoOn(false)
  await agreement.click()
  // The click alone saves the terms, but without an email address the way stays shut.
  await expect.poll(() => server.edits).toEqual([['settings', { termsAcceptance: TERMS_ACCEPTANCE }]])
  await mayGoOn(false)
  await email.fill('ada@x.org')
  // Leaving the field is what saves the profile.
  await userEvent.tab()
  await mayGoOn(true)
  expect(await pressNext()).toBe(true)
  const profile = { firstName: '', email: 'ada@x.org', phone: '555-0109' }
  // One edit after that of the terms: Next finds the profile saved already and sends nothing.
  expect(server.edits.slice(1)).toEqual([['settings', { profile }]])

  // Taking the tick away stores null and shuts the way again.
  await agreement.click()
  await mayGoOn(false)
  await expect.poll(() => server.edits.at(-1)).toEqual(['settings', { termsAcceptance: null }])
})

test('a mistake is told when its field is left, and keeps the step', async () => {
  const { server, pressNext } = await openStep()
  const fault = page.getByText("That doesn't look like an email address.")
  await email.fill('ada@x')
  // Not told while the address is still being typed.
  await expect.element(fault).not.toBeInTheDocument()
  await userEvent.tab()
  await expect.element(fault).toBeVisible()
  await expect.element(email).toHaveAttribute('aria-invalid', 'true')
  // Next is turned down before anything goes to the server.
  expect(await pressNext()).toBe(false)
  expect(server.edits).toEqual([])
})

test('links come and go by keys too, and a removed one is gone at once', async () => {
  const { server } = await openStep({ profile: { firstName: 'Ada', links: ['https://x.org'] } })
  await expect.element(page.getByLabelText('Link 1', { exact: true })).toHaveValue('https://x.org')
  await page.getByRole('button', { name: 'Add a link' }).click()
  await expect.element(page.getByLabelText('Link 2', { exact: true })).toHaveFocus()
  await page.getByRole('button', { name: 'Remove link 1' }).click()
  // Removing saves without a field being left. The second link is still empty, so no links remain
  // and the key is gone from the profile.
  await expect.poll(() => server.edits).toEqual([['settings', { profile: { firstName: 'Ada' } }]])
  // The button that was pressed has gone with its link, so the focus needs a new place.
  await expect.element(page.getByRole('button', { name: 'Add a link' })).toHaveFocus()
})

test('what could not be saved is told, and changes nothing', async () => {
  const { server, onError, pressNext } = await openStep({ profile: { firstName: '', email: 'ada@x.org' } })
  await expect.element(email).toHaveValue('ada@x.org')
  // Refuses one request; the next would go through.
  server.refuseNext('settings')
  await agreement.click()
  await expect.poll(() => onError.mock.lastCall).toEqual(['No'])
  // The tick falls back to what is stored.
  await expect.element(agreement).not.toBeChecked()

  await email.fill('ada@y.org')
  server.refuseNext('settings')
  // The first press meets the refusal and keeps the step. The draft is still there, so the second
  // press saves it, without the field ever being left.
  expect(await pressNext()).toBe(false)
  expect(await pressNext()).toBe(true)
  expect(server.settings.profile).toEqual({ firstName: '', email: 'ada@y.org' })
})

test('what is typed stays when the settings are read meanwhile', async () => {
  const { server } = await openStep({ profile: { firstName: 'Ada', email: 'ada@x.org' } })
  await expect.element(email).toHaveValue('ada@x.org')
  // The save stays unanswered until answer is called, which leaves time to type.
  const answer = server.holdNext('settings')
  await agreement.click()
  await email.fill('ada@y.org')
  // Now the settings are read again with the old address in them, and that must not replace the
  // new one in the field.
  answer()
  await expect.poll(() => server.settings.termsAcceptance).toEqual(TERMS_ACCEPTANCE)
  await expect.element(agreement).toBeChecked()
  await expect.element(email).toHaveValue('ada@y.org')
})
