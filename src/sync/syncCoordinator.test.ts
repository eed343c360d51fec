/*
 * Checks how requests for a sync share passes, and what the progress says after a success and a
 * failure. `holdPasses` sets a runner whose promises the test settles by hand, so it decides what
 * is asked while a pass runs.
 */
import { afterEach, expect, test } from 'vitest'
import type { SyncTrigger } from '../shared/containerSync.ts'
import { readSyncProgress } from './containerStatus.ts'
import { summarizeContainerPass } from './passRecord.ts'
import { requestContainerSync, setSyncRunner } from './syncCoordinator.ts'

afterEach(() => setSyncRunner(null))

/** Passes that end when the test says so. */
function holdPasses() {
  const passes: { trigger: SyncTrigger; end: () => void; fail: () => void }[] = []
  setSyncRunner({
    run: (trigger) =>
      new Promise((resolve, reject) => {
        const pass = summarizeContainerPass(null, trigger, 1)
        const fail = () => reject(new Error('iCloud is away'))
        passes.push({ trigger, end: () => resolve({ pass }), fail })
      }),
  })
  return passes
}

test('whoever asks during a pass learns how it went, and one more follows for all of them', async () => {
  const passes = holdPasses()
  const asked = (['startup', 'settings', 'safety_poll', 'manual'] as const).map(requestContainerSync)
  expect(passes).toHaveLength(1)
  passes[0]?.end()
  expect((await Promise.all(asked)).map(({ pass }) => pass.trigger)).toEqual(Array(4).fill('startup'))
  // Three requests came during the first pass, and together they get a single one.
  expect(passes.map(({ trigger }) => trigger)).toEqual(['startup', 'manual'])

  const joined = requestContainerSync('settings')
  // `joined` came during this pass and fails with it, yet the pass that it is owed still follows.
  passes[1]?.fail()
  await expect(joined).rejects.toThrow('iCloud is away')
  expect(readSyncProgress()).toMatchObject({
    lastPass: { trigger: 'startup' },
    lastError: { trigger: 'manual', message: 'iCloud is away' },
  })
  passes[2]?.end()
  // Nobody holds a promise for this pass, hence the poll. Its success clears the error.
  await expect.poll(readSyncProgress).toMatchObject({ lastPass: { trigger: 'settings' }, lastError: null })
  expect(passes).toHaveLength(3)
})
