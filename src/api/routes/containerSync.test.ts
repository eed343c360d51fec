/*
 * Checks what the sync routes report as the container folder goes from unset to missing, available
 * and disabled, and after passes that succeed or fail. The first test writes a library snapshot by
 * hand instead of running a pass; the second asks for real passes and then swaps in a runner that
 * fails. Both start without recordings and reset the settings cache, so settings left by an
 * earlier test don't leak in.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startTestServer } from '../../../test/apiServer.ts'
import { buildLibrarySnapshot, writeLibrarySnapshot } from '../../container/librarySnapshot.ts'
import { newMergedRecording } from '../../container/mergedRecording.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH, WORKBENCH_HOME } from '../../filesystem/paths.ts'
import { resetSettingsCache, writeSettings } from '../../settings/settings.ts'
import { setSyncRunner } from '../../sync/syncCoordinator.ts'

const folder = join(WORKBENCH_HOME, 'shared')

const PHONE = {
  deviceId: 'phone',
  name: "Ada's phone",
  platform: 'ios',
  appVersion: '1.0.0',
  lastSeenAt: '2026-03-01T20:00:00.000Z',
}

/** As a pass leaves it that read one phone with two recordings, one of them with its sound. */
function writePhoneLibrary() {
  mkdirSync(join(folder, 'audio', 'phone'), { recursive: true })
  // Only the recording "one" gets a file, which is why withAudio is expected to be 1.
  writeFileSync(join(folder, 'audio', 'phone', 'one.m4a'), 'sound')
  const created = (sourceId: string) => ({
    ...newMergedRecording(sourceId),
    hasCreated: true,
    createdByDeviceId: 'phone',
  })
  // The phone claims to have written up to 9, while the pass below got through 7 and stopped at
  // the gap. The page shows both numbers, as claimsThroughSeq and appliedThroughSeq.
  const info = { ...PHONE, opsThroughSeq: 9, hasCheckpoint: false }
  const device = { deviceId: 'phone', info, chunks: 2, ops: 7, throughSeq: 7, hasGap: true, audioFiles: 1 }
  const summary = { protocolVersion: 1, devices: [device], opsTotal: 7, gaps: ['8.ndjson'], malformed: [] }
  // The third recording lacks hasCreated, so it counts as merged but not as visible: 3 against 2.
  const merged = [created('one'), created('two'), newMergedRecording('unannounced')]
  writeLibrarySnapshot(
    CONTAINER_LIBRARY_SNAPSHOT_PATH,
    buildLibrarySnapshot({ root: folder, syncDeviceId: 'mac:1', summary, merged }),
  )
}

test('the page can tell no folder from a silent one, and sees what the last pass brought', async () => {
  // Points the default at a folder that doesn't exist, so that the real one of the Mac running the
  // test can't be found.
  vi.stubEnv('PELLUCRANE_SYNC_CONTAINER_DEFAULT', join(WORKBENCH_HOME, 'no-icloud'))
  resetSettingsCache()
  const { send } = await startTestServer({ recordings: [] })
  const status = async () => (await send('GET', '/api/sync/container')).body
  // What the status must hold whenever there is nothing to read; each step below adds only what
  // sets it apart.
  const nothing = {
    resolvedPath: null,
    readAt: null,
    protocolVersion: null,
    peers: [],
    ops: { total: 0, gaps: [], malformed: [] },
    recordings: { merged: 0, visible: 0, withAudio: 0 },
  }
  expect(await status()).toMatchObject({ ...nothing, enabled: true, availability: 'unset' })
  // A folder that the user chose but that isn't there is "missing", whereas the absent default
  // above was "unset".
  writeSettings({ syncContainerPath: folder })
  expect(await status()).toMatchObject({ ...nothing, availability: 'missing', configuredPath: folder })
  mkdirSync(folder, { recursive: true })
  expect(await status()).toMatchObject({ ...nothing, availability: 'available', resolvedPath: folder })
  writePhoneLibrary()
  expect(await status()).toMatchObject({
    availability: 'available',
    readAt: expect.any(String),
    protocolVersion: 1,
    peers: [{ ...PHONE, chunks: 2, ops: 7, appliedThroughSeq: 7, claimsThroughSeq: 9, hasGap: true }],
    ops: { total: 7, gaps: ['8.ndjson'] },
    recordings: { merged: 3, visible: 2, withAudio: 1 },
  })
  // The snapshot still lies on the disk, yet a disabled sync must report none of it.
  writeSettings({ syncContainerEnabled: false })
  expect(await status()).toMatchObject({ ...nothing, enabled: false, availability: 'disabled' })
  vi.unstubAllEnvs()
})

test('a pass that the user asks for is told with its outcome', async () => {
  resetSettingsCache()
  const { send } = await startTestServer({ recordings: [] })
  mkdirSync(folder, { recursive: true })
  writeSettings({ syncContainerPath: folder })
  const scan = () => send('POST', '/api/sync/container/scan')
  // The folder exists but is empty, so the pass succeeds with no peers and nothing examined.
  const lastPass = { at: expect.any(String), trigger: 'manual', root: folder, peers: 0, examined: 0 }
  const status = { availability: 'available', readAt: expect.any(String), lastPass, lastError: null }
  expect(await scan()).toMatchObject({ status: 200, body: status })

  // The failing runner comes after a good pass, to show that lastError is added and lastPass stays
  // as it was.
  setSyncRunner({ run: () => Promise.reject(new Error('iCloud is away')) })
  // The runner outlives the test unless it is reset, and this does so even when an expectation
  // below fails.
  onTestFinished(() => setSyncRunner(null))
  const lastError = { trigger: 'manual', message: 'iCloud is away' }
  expect(await scan()).toMatchObject({
    status: 500,
    body: { error: lastError.message, status: { availability: 'available', lastPass, lastError } },
  })
  // The failure can also be read afterwards, through the route for progress, which itself answers
  // 200.
  expect(await send('GET', '/api/sync/progress')).toMatchObject({
    status: 200,
    body: { progress: null, lastPass, lastError },
  })
})
