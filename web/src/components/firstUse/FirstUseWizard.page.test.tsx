/*
 * Runs the setup wizard in a browser against a made-up server and checks what is saved, what is in
 * sight and when a step lets the user go on. `openWizard` mounts it and hands back the server, the
 * completion mock and the saved settings. Between clicks the tests steer the server: an answer can
 * be held until it is let go, refused once, or replaced. The stylesheet is loaded because several
 * tests measure what fits in the window.
 */
import '../../styles/index.css'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ApiModel } from '#shared/models.ts'
import type { StoredSettings } from '#shared/settings.ts'
import { TERMS_ACCEPTANCE } from '../../data/terms.ts'
import { madeUpServer } from '../../testing/madeUpServer.ts'
import { FirstUseWizard } from './FirstUseWizard.tsx'

/**
 * Locators search the page anew at each use, so these can be shared by all tests and still find
 * the button of the current step.
 */
const next = page.getByRole('button', { name: 'Next' })
const back = page.getByRole('button', { name: 'Back' })
/**
 * The level 1 heading carries the step's title, so finding it tells which step is shown.
 */
const step = (title: string) => page.getByRole('heading', { level: 1, name: title })
const reports = page.getByRole('checkbox', { name: 'Send problem reports' })
const usage = page.getByRole('checkbox', { name: /^Anonymous Usage Data/ })

/** Setup on a Mac that has both models, or on which both are on their way. */
async function openWizard(settings: StoredSettings = {}, { downloaded = true } = {}) {
  const server = madeUpServer([])
  server.settings = settings
  server.models = ['small', 'qwen3-4b-q4_k_m'].map((id) => {
    // Holding the downloads keeps a model that isn't there on its way for as long as a test needs.
    server.holdNext(`models/${id}/download`)
    return { id, approxBytes: 1e6, downloaded, downloading: false } as ApiModel
  })
  const onComplete = vi.fn()
  const place = document.body.appendChild(document.createElement('div'))
  place.className = 'h-full'
  const root = createRoot(place)
  onTestFinished(() => {
    root.unmount()
    place.remove()
  })
  root.render(<FirstUseWizard onComplete={onComplete} />)
  // Waits until the first step is drawn and has taken the focus, so no test clicks too early.
  await expect.element(step('Welcome')).toHaveFocus()
  // Picks the settings out of all edits, in order, and drops others such as the funnel's. It is
  // worked out at each call, so it can be polled.
  const saved = () =>
    server.edits.flatMap((edit) => (Array.isArray(edit) && edit[0] === 'settings' ? [edit[1]] : []))
  return { server, onComplete, saved }
}

/**
 * For the tests that go as far as Processing: the terms count as accepted, and reports as already
 * chosen.
 */
const PAST_TERMS: StoredSettings = {
  diagnosticsEnabled: true,
  profile: { firstName: '', email: 'ada@x.org' },
  termsAcceptance: { ...TERMS_ACCEPTANCE, acceptedAt: '2026-03-05T20:15:00.000Z', appVersion: '1.0.0' },
}

/**
 * Presses Next until the goal's heading is there. The goal has to lie ahead, since nothing here
 * goes back.
 */
async function goToStep(goal: string) {
  while (!step(goal).query()) {
    // Takes the element itself, not a locator, which would match the next step's heading too.
    // Waiting for this one to leave prevents a second press on the same step.
    const passed = page.getByRole('heading', { level: 1 }).element()
    await next.click()
    await expect.element(passed).not.toBeInTheDocument()
  }
}

test('a double click goes on by one step', async () => {
  const { saved } = await openWizard()
  await userEvent.dblClick(next)
  await expect.element(step('Transcription Models')).toBeVisible()
  // Had the second click counted on the models step, it would have saved a yes to problem reports.
  expect(saved()).toEqual([])
})

test('whoever never chose sends problem reports only once Next has shown them the box', async () => {
  const { saved } = await openWizard()
  await next.click()
  await expect.element(reports).toBeChecked()
  // The box is ticked by default, but showing it saves nothing; the next press of Next does.
  expect(saved()).toEqual([])
  await next.click()
  await expect.element(step('Voice Memos')).toBeVisible()
  await back.click()
  await next.click()
  await expect.element(step('Voice Memos')).toBeVisible()
  // One edit for two passes: on the second the choice is already stored and the box untouched, so
  // Next has nothing to save.
  expect(saved()).toEqual([{ diagnosticsEnabled: true }])
})

test('what may be sent is in sight in the smallest window, also while the models arrive', async () => {
  await page.viewport(800, 560)
  // The size outlasts a test, so it is put back for those that follow.
  onTestFinished(() => page.viewport(1280, 840))
  await openWizard({}, { downloaded: false })
  await next.click()
  // This notice takes up room, so the boxes are measured once it is there.
  await expect.element(page.getByText('Downloading in the background')).toBeVisible()
  await expect.element(reports).toBeInViewport({ ratio: 1 })
  await expect.element(usage).toBeInViewport({ ratio: 1 })
})

test('whoever unticks one box is still shown the other, where the window ends between them', async () => {
  await page.viewport(800, 360)
  onTestFinished(() => page.viewport(1280, 840))
  const { saved } = await openWizard()
  await next.click()
  // The test's own click would scroll as far as the other.
  const box = reports.element() as HTMLElement
  box.click()
  // Unticking saves by itself, before Next is pressed.
  await expect.poll(saved).toEqual([{ diagnosticsEnabled: false }])
  await expect.element(usage).not.toBeInViewport()
  // This press just brings the unseen box into view and keeps the step; the one after it goes on.
  await next.click()
  await expect.element(usage).toBeInViewport({ ratio: 1 })
  await next.click()
  await expect.element(step('Voice Memos')).toBeVisible()
})

test('Next first shows what may be sent, and then why it couldn’t be saved, where the window ends above both', async () => {
  await page.viewport(800, 360)
  onTestFinished(() => page.viewport(1280, 840))
  const { server, saved } = await openWizard()
  await next.click()
  await expect.element(reports).not.toBeInViewport()
  await next.click()
  await expect.element(reports).toBeInViewport({ ratio: 1 })
  await expect.element(usage).toBeInViewport({ ratio: 1 })
  expect(saved()).toEqual([])
  // Back to the top, so that the alert would appear out of sight unless the wizard scrolls to it.
  document.querySelector('h1')?.scrollIntoView()
  server.refuseNext('settings')
  await next.click()
  await expect.element(page.getByRole('alert')).toBeInViewport({ ratio: 1 })
  // Next still has the focus from the click, so Enter is the second try.
  await userEvent.keyboard('{Enter}')
  await expect.element(step('Voice Memos')).toBeVisible()
  // Two equal edits, since the refused one is recorded as well.
  expect(saved()).toEqual([{ diagnosticsEnabled: true }, { diagnosticsEnabled: true }])
})

test('a no to reports is saved at once, and stays', async () => {
  const { server, saved } = await openWizard()
  await next.click()
  // Who is quick presses Next before the answer is there.
  const answer = server.holdNext('settings')
  await reports.click()
  await usage.click()
  // Pressed while the first save is unanswered: Next has to wait for it and must not save the
  // ticked default over the no.
  await next.click()
  answer()
  await expect.element(step('Voice Memos')).toBeVisible()
  await back.click()
  await expect.element(reports).not.toBeChecked()
  await expect.element(usage).not.toBeChecked()
  // One edit for each box and none from Next.
  expect(saved()).toEqual([{ diagnosticsEnabled: false }, { usageAnalyticsEnabled: false }])
})

test('a no to reports stays a no when the settings can’t be read for once', async () => {
  const { server, saved } = await openWizard({ diagnosticsEnabled: false }, { downloaded: false })
  await next.click()
  await expect.element(reports).not.toBeChecked()
  // Saving the other box makes the wizard read the settings again, and that read fails.
  server.replies['GET settings'] = new Response(null, { status: 500 })
  await usage.click()
  const sizes = page.getByText('· 1 MB')
  // The sizes vanish once the failed read has reached the page. Without this wait, Next could be
  // pressed while the old settings still stood.
  await expect.poll(() => sizes.elements()).toEqual([])
  await next.click()
  await expect.element(step('Voice Memos')).toBeVisible()
  // No edit for reports: settings that are unknown must not be taken for a choice never made, or
  // the ticked default would replace the no.
  expect(saved()).toEqual([{ usageAnalyticsEnabled: false }])
})

test('a choice that can’t be saved keeps the step and says why', async () => {
  const { server } = await openWizard()
  await next.click()
  server.refuseNext('settings')
  await next.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('No')
  await expect.element(step('Transcription Models')).toBeVisible()
  // The failure is also counted, by step and code, without the reason shown to the user.
  expect(server.edits).toContainEqual(['funnel', { errorStep: 'models', code: 'step_error' }])
  await next.click()
  await expect.element(step('Voice Memos')).toBeVisible()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

// The same rule on a step that is left by its own button instead of Next.
test('what a step couldn’t save is told until the second try', async () => {
  const { server } = await openWizard()
  await goToStep('Apple Notes')
  const notNow = page.getByRole('button', { name: 'Not now' })
  server.refuseNext('settings')
  await notNow.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('No')
  await notNow.click()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('a full disk is what a model says stopped it, also when a late answer still has it on its way', async () => {
  const { server } = await openWizard()
  // Lets a held download go and makes one event its whole reply, so the stream ends right after
  // it.
  const answerDownload = (event: object) => {
    server.holdNext('models/small/download')()
    server.replies['POST models/small/download'] = new Response(`${JSON.stringify(event)}\n`)
  }
  await next.click()
  // Changed on the server before Remove is pressed, so that the next reading finds the models
  // gone.
  server.models = server.models.map((model) => ({ ...model, downloaded: false }))
  await page.getByRole('button', { name: 'Remove Transcription model' }).click()
  answerDownload({ type: 'error', error: 'ENOSPC: no space left on device, write' })
  await page.getByRole('button', { name: 'Download' }).first().click()
  const reason = page.getByText('The disk is full. Make some room and press Resume')
  await expect.element(reason).toBeVisible()

  // The two answers disagree on purpose: the download says that nothing is running, while the list
  // of models still has it on its way.
  answerDownload({ type: 'idle', modelId: 'small' })
  server.models = server.models.map((model) => ({ ...model, downloading: model.id === 'small' }))
  await usage.click()
  // The first request came from the button, the second from the wizard following the model.
  // Waiting for both matters, since the reason was already on the page before.
  await expect
    .poll(() => server.edits.filter((edit) => String(edit).includes('small/download')))
    .toHaveLength(2)
  await expect.element(page.getByRole('button', { name: 'Resume' })).toBeVisible()
  await expect.element(reason).toBeVisible()
})

test('a download that broke off and goes on by itself is followed again', async () => {
  const { server } = await openWizard()
  await next.click()
  server.models = server.models.map((model) => ({ ...model, downloaded: false }))
  await page.getByRole('button', { name: 'Remove Transcription model' }).click()
  server.holdNext('models/small/download')()
  server.replies['POST models/small/download'] = new Response('{"type":"error","error":"socket hang up"}\n')
  await page.getByRole('button', { name: 'Download' }).first().click()
  const resume = page.getByRole('button', { name: 'Resume' })
  await expect.element(resume).toBeVisible()

  // Held, so the download that is followed stays unfinished. Resume has to go away without a
  // click.
  server.holdNext('models/small/download')
  server.models = server.models.map((model) => ({ ...model, downloading: model.id === 'small' }))
  await expect.element(resume).not.toBeInTheDocument()
})

test('the library that remains is told anew while the first takes are worked on, until nothing is left to ask about', async () => {
  const { server } = await openWizard(PAST_TERMS)
  // Answers with two slices that differ in their percent alone. A null `etaSeconds` stands for a
  // duration not known yet.
  const tell = (etaSeconds: number | null, count = 81) => {
    const slice = { percent: 10, count, bytes: 5e8, audioSeconds: 9000, etaSeconds }
    server.replies['GET library/slices'] = { slices: [slice, { ...slice, percent: 100 }] }
  }
  tell(null)
  await goToStep('Processing')
  await expect.element(page.getByRole('radio', { name: '10% 81 memos 0.5 GB' })).toBeChecked()
  // 3,600 seconds show as "~1 h", next to the 5e8 bytes that show as "0.5 GB".
  tell(3600)
  await expect.element(page.getByText('0.5 GB · ~1 h').first()).toBeVisible()
  // With no memos left in the slices, the question has to disappear.
  tell(null, 0)
  await expect.element(page.getByText('How much of your remaining library')).not.toBeInTheDocument()
})

test('a library that can’t be read for a moment doesn’t end setup before its last step', async () => {
  const { server } = await openWizard(PAST_TERMS)
  await goToStep('Apple Notes')
  // Unavailable just while Apple Notes is left, which is when the wizard could take the library
  // for missing and finish early.
  server.summary.available = false
  await page.getByRole('button', { name: 'Not now' }).click()
  await goToStep('Processing')
  server.summary.available = true
  await expect.element(page.getByText('Processing your memos')).toBeVisible()
})

// A null choice leaves the radio buttons alone and so tests the default of 10. "Not now" hands
// null to `onComplete`, which is not the same as 0 percent.
test.each([
  [null, 10],
  ['25%', 25],
  ['Not now', null],
])('with %s chosen at the end, %s percent of the library come next', async (choice, percent) => {
  const { onComplete } = await openWizard(PAST_TERMS)
  await goToStep('Processing')
  if (choice) await page.getByRole('radio', { name: choice }).click()
  await page.getByRole('button', { name: 'Keep working in the background' }).click()
  // Compares the whole list of calls, so a second call would fail as well.
  await expect.poll(() => onComplete.mock.calls).toEqual([[percent]])
})
