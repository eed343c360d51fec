/*
 * Runs ShowStep in a browser page against a made-up server. The request that starts a run is held
 * open, and a test moves the run along by changing what the status request answers, which the step
 * has to ask for again by itself. The checks then look at the table, the alert, the calls to
 * onReady and the bodies that were sent. A refusal has to be set up before the step is opened, as
 * opening it is what sends the request.
 */
import '../../styles/index.css'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { AnalyzeRunSnapshot } from '#shared/analyzeRun.ts'
import { madeUpServer } from '../../testing/madeUpServer.ts'
import { ShowStep } from './ShowStep.tsx'

/**
 * Locators look for their element anew at each use, so they can be made before anything is drawn.
 */
const finished = page.getByText('All finished')
const alert = page.getByRole('alert')
const table = page.getByRole('table', { name: 'Titles' })
/**
 * A row's name is the text of its cells, so one lookup checks the old title and what stands beside
 * it.
 */
const row = (name: string) => table.getByRole('row', { name })

/** A run over two takes that is at the second one. */
const atSecond = (): AnalyzeRunSnapshot =>
  ({
    kind: 'first-use',
    state: 'running',
    active: true,
    startedAt: new Date().toISOString(),
    progress: {
      phase: 'titling',
      currentSourceId: 'B',
      currentTakeName: 'New Recording 48',
      currentStep: 'titling',
    },
    takesDone: 1,
    takesTotal: 2,
    counts: { songs: 1, spokenIdeas: 0, instrumentals: 0, lyricsFound: 0 },
    ledger: [
      { sourceId: 'A', title: 'New Recording 47', takeName: null, newTitle: 'Night Drive', at: 'then' },
    ],
  }) as unknown as AnalyzeRunSnapshot

/** The second take gets no title. */
const ended = (run: AnalyzeRunSnapshot): AnalyzeRunSnapshot => ({
  ...run,
  state: 'done',
  active: false,
  takesDone: 2,
  ledger: [
    ...run.ledger,
    {
      sourceId: 'B',
      title: null,
      takeName: 'New Recording 48',
      newTitle: null,
      at: 'now',
      outcome: 'processed',
      kind: 'Instrumental',
    },
  ],
})

/**
 * Sets up the server and gives a test what it needs to open the step, feed it a run and read back
 * what it sent.
 */
function openShow() {
  const server = madeUpServer([])
  // As long as the run takes.
  server.holdNext('analyze')
  const onReady = vi.fn()
  // May be called more than once in a test; each call draws into a root of its own and returns the
  // function that takes it away.
  const open = (isReturn = false) => {
    const place = document.body.appendChild(document.createElement('div'))
    const root = createRoot(place)
    const leave = () => {
      root.unmount()
      place.remove()
    }
    // A test that has already left runs this a second time at its end, which does nothing more.
    onTestFinished(leave)
    root.render(<ShowStep started={isReturn} onStarted={() => {}} onReady={onReady} onContinue={() => {}} />)
    return leave
  }
  // An edit is a pair of path and body. This gives the bodies sent to one path, in order, and
  // drops the rest.
  const asked = (path: string) =>
    server.edits.flatMap((edit) => (Array.isArray(edit) && edit[0] === path ? [edit[1]] : []))
  // Nothing is pushed to the step: it sees the run the next time it asks for the status.
  const tell = (run: AnalyzeRunSnapshot) => {
    server.replies['GET analyze/status'] = { active: run.active, run }
  }
  return { server, onReady, open, asked, tell }
}

test('takes get their names one after another, and nothing turns beside a finished list', async () => {
  const { onReady, open, asked, tell } = openShow()
  tell(atSecond())
  const leave = open()
  await expect.element(row('New Recording 47 Night Drive')).toBeVisible()
  await expect.element(row('New Recording 48 Titling')).toBeVisible()
  await expect.element(page.getByText('1 of 2')).toBeVisible()
  // Neither the end of the run nor the fifteen seconds have come, so setup can't be finished yet.
  expect(onReady).not.toHaveBeenCalled()

  tell(ended(atSecond()))
  await expect.element(finished).toBeVisible()
  await expect.element(row('New Recording 48 Instrumental')).toBeVisible()
  await expect.element(page.getByText('Keep working in the background')).not.toBeVisible()
  // Polled, because onReady is called from an effect after the finished list is drawn.
  await expect.poll(() => onReady).toHaveBeenCalled()
  // What both log entries have in common. The second take has no title, so it adds no entry of
  // this sort.
  const take = { sourceId: 'A', newTitle: 'Night Drive' }
  await expect
    .poll(() => asked('show/log'))
    .toMatchObject([
      { event: 'show.title_shown', takeName: 'New Recording 47', ledgerAt: 'then', ...take },
      { event: 'show.title_left', ...take },
    ])

  // Leaves and comes back as someone would who looks at another step meanwhile. The step is told
  // that the run was started, so analyze is asked for once over both visits.
  leave()
  open(true)
  await expect.element(finished).toBeVisible()
  expect(asked('analyze')).toHaveLength(1)
})

// With no rows, the table shows its waiting line in the words for an empty run, and the sentence
// about named takes is left out.
test('a run that found nothing to work on says so, and claims no names', async () => {
  const { open, tell } = openShow()
  tell({
    ...atSecond(),
    state: 'done',
    active: false,
    takesDone: 0,
    takesTotal: 0,
    ledger: [],
    progress: { phase: 'done' } as AnalyzeRunSnapshot['progress'],
  })
  open()
  await expect.element(finished).toBeVisible()
  await expect.element(row('There’s nothing to process yet.')).toBeVisible()
  await expect.element(page.getByText('Your first takes are named.')).not.toBeInTheDocument()
})

test('a run that could not start is told, until one is seen after all', async () => {
  const { server, onReady, open, tell } = openShow()
  // The refusal takes precedence over the hold that openShow asked for, so the step learns at once
  // that nothing was started.
  server.refuseNext('analyze')
  open()
  await expect.element(alert).toHaveTextContent('Processing could not start.')
  await expect.element(row('Processing could not start.')).toBeVisible()
  await expect.poll(() => onReady).toHaveBeenCalled()
  // A run that shows up after the refusal proves it outdated, so the alert has to go.
  tell(atSecond())
  await expect.element(alert).not.toBeInTheDocument()
  // A failed run keeps the rows it got to, and is never called finished.
  tell({ ...ended(atSecond()), state: 'failed' })
  await expect.element(alert).toBeVisible()
  await expect.element(row('New Recording 48 Instrumental')).toBeVisible()
  await expect.element(finished).not.toBeInTheDocument()
})

test('a page that was loaded anew shows the run that is going', async () => {
  const { server, open, tell } = openShow()
  // By itself this refusal would raise the alert, as in the test before. The run that the status
  // tells of has to outweigh it.
  server.refuseNext('analyze')
  tell({ ...atSecond(), startedAt: '2026-03-05T20:15:00.000Z' })
  open()
  await expect.element(row('New Recording 47 Night Drive')).toBeVisible()
  await expect.element(alert).not.toBeInTheDocument()
})

test('where the show is tried out, a title waits for an OK', async () => {
  const { server, open, asked, tell } = openShow()
  // This answer is what makes the OK button necessary.
  server.replies['GET startup'] = { showTest: true }
  tell(ended(atSecond()))
  open()
  await page.getByRole('button', { name: 'OK' }).click()
  await expect.element(finished).toBeVisible()
  // A function, so that each poll reads the entries anew.
  const events = () => asked('show/log').map((body) => (body as { event: string }).event)
  await expect.poll(events).toContain('show.all_finished')
  // Of the two takes just the first has a title, so there is one hold to wait out.
  expect(events().filter((event) => event === 'show.hold_elapsed')).toHaveLength(1)
})
