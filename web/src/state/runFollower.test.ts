import { expect, onTestFinished, test, vi } from 'vitest'
import type { AnalyzeRunSnapshot, AnalyzeRunSummary } from '#shared/analyzeRun.ts'
import { RunFollower } from './runFollower.ts'

const SUMMARY = {
  okCount: 3,
  titleOkCount: 3,
  skippedCount: 0,
  failedCount: 0,
  titleFailedCount: 0,
  cancelled: false,
  selectedBytesLabel: '1 MB',
  totalBytesLabel: '4 MB',
} as AnalyzeRunSummary
const DONE = 'Done: 3 categorized, 3 titled & transcribed · 1 MB of 4 MB'

const runOf = (known: Partial<AnalyzeRunSnapshot>) =>
  ({
    active: true,
    state: 'running',
    progress: { index: 1, total: 3 },
    result: null,
    ...known,
  }) as AnalyzeRunSnapshot
const LAST = runOf({ active: false, state: 'done', result: SUMMARY })

/** The server's run as the test sets it; the answer to a start comes when the test says so. */
function followServer(run: AnalyzeRunSnapshot | null = null) {
  const server = { run, asked: [] as string[], answerStart: (_: Response) => {} }
  vi.stubGlobal('fetch', (url: string, { method }: RequestInit) => {
    if (method === 'POST') server.asked.push(url)
    if (url !== '/api/analyze') return Promise.resolve(Response.json({ run: server.run }))
    return new Promise((resolve) => {
      server.answerStart = resolve
    })
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  const refresh = vi.fn()
  return { server, refresh, follower: new RunFollower(refresh) }
}

test('an own run tells its end once, and nothing of the one before', async () => {
  const { server, refresh, follower } = followServer(LAST)
  await follower.takeUp()
  expect(follower.shown.get()).toMatchObject({ analyzing: false, message: null })

  const started = follower.start({ percent: 25, force: false })
  await follower.look()
  expect(follower.shown.get()).toMatchObject({ analyzing: true, state: 'running', progress: null })
  server.run = runOf({})
  await follower.look()
  expect(follower.shown.get().progress).toMatchObject({ index: 1 })
  await follower.start({ percent: 5, force: false })
  server.run = LAST
  await follower.look()
  expect(follower.shown.get().analyzing).toBe(true)
  server.answerStart(Response.json(SUMMARY))
  await started
  await follower.look()
  expect(follower.shown.get()).toMatchObject({ analyzing: false, message: DONE })
  expect(refresh).toHaveBeenCalledOnce()
  expect(server.asked).toEqual(['/api/analyze'])
})

test.each([
  [DONE, LAST],
  ['The disk is full', runOf({ active: false, state: 'failed', error: 'The disk is full' })],
  // The server was restarted.
  ['Transcribe stopped', null],
])('a run that this window did not begin is followed to its end: %s', async (message, end) => {
  const { server, refresh, follower } = followServer(runOf({}))
  await follower.takeUp()
  expect(follower.shown.get()).toMatchObject({ analyzing: true, progress: { index: 1 } })
  server.run = end
  await follower.look()
  expect(follower.shown.get()).toMatchObject({ analyzing: false, message })
  expect(refresh).toHaveBeenCalledOnce()
})

test('a start that is refused because of another run follows that one', async () => {
  const { server, follower } = followServer(runOf({}))
  const refuse = () => server.answerStart(Response.json({ error: 'No' }, { status: 409 }))
  const first = follower.start({ percent: 25, force: false })
  refuse()
  await first
  expect(follower.shown.get()).toMatchObject({ analyzing: true, message: null })
  server.run = LAST
  await follower.look()
  expect(follower.shown.get()).toMatchObject({ analyzing: false, message: DONE })

  const second = follower.start({ percent: 25, force: false })
  refuse()
  await second
  expect(follower.shown.get()).toMatchObject({ analyzing: false, message: 'No' })
})

test('a command shows at once and is sent once', async () => {
  const { server, follower } = followServer(runOf({}))
  await follower.takeUp()
  server.run = runOf({ state: 'paused' })
  const paused = follower.togglePause()
  void follower.togglePause()
  expect(follower.shown.get()).toMatchObject({ state: 'paused', controlBusy: true })
  await paused
  server.run = runOf({ state: 'cancelled' })
  await follower.togglePause()
  await follower.cancel()
  expect(server.asked.map((url) => url.split('/').at(-1))).toEqual(['pause', 'resume', 'cancel'])
  expect(follower.shown.get()).toMatchObject({ state: 'cancelled', controlBusy: false })
})
