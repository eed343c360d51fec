import { execFileSync } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { stopClock } from '../../test/stoppedClock.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { forkHelper } from '../runtime/forkHelper.ts'
import { readSyncProgress } from './containerStatus.ts'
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

test('a pass that waits for a file that never comes is ended and has failed, and the next one runs', async () => {
  const root = join(iCloud, 'Documents')
  const ops = join(root, 'devices', 'phone', 'ops')
  mkdirSync(ops, { recursive: true })
  onTestFinished(() => rmSync(join(root, 'devices'), { recursive: true }))
  // Whoever reads it waits for somebody to write, as for iCloud.
  const chunk = join(ops, '0000000000000001.ndjson')
  execFileSync('mkfifo', [chunk])
  writeFileSync(join(ops, '..', 'info.json'), '{}')
  stopClock()

  syncBeside(iCloud)
  const pass = requestContainerSync('startup')
  const failed = expect(pass).rejects.toThrow('A file did not arrive within 30 minutes')
  requestContainerSync('safety_poll')
  await expect.poll(() => readSyncProgress().progress).toMatchObject({ phase: 'reading', filesTotal: 1 })
  vi.advanceTimersByTime(30 * 60_000)
  // Only now: a process that was slow to open it would find nothing to wait for.
  rmSync(chunk)
  await failed
  expect(readSyncProgress().lastError).toMatchObject({ trigger: 'startup' })
  await expect
    .poll(readSyncProgress)
    .toMatchObject({ lastPass: { trigger: 'safety_poll', root }, lastError: null })
})

test('a pass that something is heard of now and then may take days', async () => {
  stopClock()
  const process = Object.assign(new EventEmitter(), { postMessage: () => {}, kill: vi.fn() })
  const runner = createUtilityProcessSyncRunner({ fork: () => process })
  const pass = runner.run('startup', () => {})
  for (let told = 0; told < 100; told++) {
    vi.advanceTimersByTime(29 * 60_000)
    process.emit('message', { type: 'progress', progress: {} })
  }
  process.emit('message', { type: 'done', pass: {} })
  process.emit('exit', 0)
  expect(await pass).toEqual({ pass: {} })
  vi.advanceTimersByTime(31 * 60_000)
  expect(process.kill).not.toHaveBeenCalled()
})
