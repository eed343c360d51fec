import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { forkHelper } from '../runtime/forkHelper.ts'
import { requestContainerSync, setSyncRunner } from './syncCoordinator.ts'
import { SYNC_WORKER_ICLOUD_ENV } from './syncWorkerProtocol.ts'
import { createUtilityProcessSyncRunner } from './utilitySyncRunner.ts'

const worker = new URL('../../dist/src/sync/syncWorker.js', import.meta.url)
const iCloud = join(WORKBENCH_HOME, 'icloud')

function syncBeside(container: string) {
  const runner = createUtilityProcessSyncRunner({
    fork: () => forkHelper(worker, { ...process.env, [SYNC_WORKER_ICLOUD_ENV]: container }),
  })
  setSyncRunner(runner)
  onTestFinished(() => setSyncRunner(null))
  return runner
}

test('every pass runs in a process of its own, which is told where the container lies and tells how it went', async () => {
  const runner = syncBeside(iCloud)
  expect(await requestContainerSync('startup')).toMatchObject({ pass: { trigger: 'startup', root: null } })
  const root = join(iCloud, 'Documents')
  mkdirSync(root, { recursive: true })
  const phases: string[] = []
  expect(await runner.run('safety_poll', ({ phase }) => phases.push(phase))).toMatchObject({
    pass: { trigger: 'safety_poll', root },
  })
  const inOrder = ['starting', 'reading', 'merging', 'writing', 'copying', 'finishing']
  expect([...new Set(phases)]).toEqual(inOrder)
})

test('a pass whose process is stopped has failed', async () => {
  const runner = syncBeside('')
  const pass = requestContainerSync('startup')
  runner.stop?.()
  await expect(pass).rejects.toThrow('Sync process exited (code 137) before reporting a result')
})
