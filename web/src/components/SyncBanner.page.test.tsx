/*
 * Shows the sync banner alone, with a mocked progress call and a faked clock, and checks when it
 * appears, what dismissing it does and how often progress is asked for. Two variables steer the
 * replies, and a log of the questions yields the pauses compared at the end.
 */
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { PassProgressState } from '#shared/containerSync.ts'
import { fetchSyncProgress } from '../data/api/containerSync.ts'
import { SyncBanner } from './SyncBanner.tsx'

vi.mock('../data/api/containerSync.ts')

const banner = page.getByRole('status')

function showBanner() {
  // Whatever is expected lets time go on until it's so.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  onTestFinished(() => {
    root.unmount()
    place.remove()
    vi.useRealTimers()
  })
  root.render(<SyncBanner />)
}

test('a long exchange with the phone is told, until the user sends it away', async () => {
  let progress: PassProgressState | null = null
  let isGone = false
  const begin = (startedAtMs: number) => {
    progress = { startedAt: new Date(startedAtMs).toISOString(), phase: 'merging' } as PassProgressState
  }
  const asked: { at: number; isRunning: boolean }[] = []
  vi.mocked(fetchSyncProgress).mockImplementation(async () => {
    // Logged before it may fail, so that failed questions count among the pauses too.
    asked.push({ at: Date.now(), isRunning: progress !== null })
    if (isGone) throw new Error('No')
    return { progress, lastPass: null, lastError: null }
  })
  showBanner()
  await expect.poll(() => asked).toHaveLength(1)
  const start = Date.now() + 4000
  begin(start)
  // The pass is then about 2000 ms old, short of the 3000 after which it's told.
  await vi.advanceTimersByTimeAsync(6000)
  await expect.element(banner).not.toBeInTheDocument()
  await expect
    .element(banner)
    .toHaveTextContent('Syncing your iPhone recordings — Merging changes · Recordings')
  expect(Date.now()).toBeGreaterThanOrEqual(start + 3000)
  await userEvent.click(page.getByRole('button', { name: 'Dismiss sync banner' }))
  await expect.element(banner).not.toBeInTheDocument()

  // Another start means another pass, which the earlier dismissal doesn't cover. Begun a minute
  // before, it is due at once.
  begin(start - 60_000)
  await expect.element(banner).toBeVisible()
  isGone = true
  await vi.advanceTimersByTimeAsync(3000)
  await expect.element(banner).toBeVisible()
  isGone = false
  progress = null
  await expect.element(banner).not.toBeInTheDocument()
  await vi.advanceTimersByTimeAsync(5000)
  // Without the first entry, each index points at the question before: 4000 ms follow an idle
  // answer, 1000 a running pass.
  const pauses = asked
    .slice(1)
    .map(({ at }, before) => [asked[before]?.isRunning, at - (asked[before]?.at ?? 0)])
  expect(new Set(pauses.map(String))).toEqual(new Set(['false,4000', 'true,1000']))
})
