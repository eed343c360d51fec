/*
 * Checks when a Mac gives up its stored sync id for the one its hardware gives, and what goes with
 * the old id. `useIdentity` lays down a home folder with an id, an announced recording and a log
 * end. `startAs` then loads `settleIdentity` for one product, and `state` shows what a pass has
 * left.
 */
import { cpSync, existsSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { leftAtChanges } from '../../test/leftAtChanges.ts'
import { useStandIns } from '../../test/standIns.ts'
import { opsOf } from '../../test/syncOps.ts'
import { SYNC_IDENTITY_PATH } from '../container/identity.ts'
import { ContainerPaths } from '../container/paths.ts'
import { listAnnouncedSourceIds, markAnnounced } from '../database/outbox.ts'
import { withIndex } from '../database/withIndex.ts'
import { readJsonFile, replaceFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { serializeChunk } from '../shared/syncChunk.ts'
import { LOG_END_PATH, readRememberedEnd, rememberLogEnd } from './ownLog.ts'
import { memoryOf } from './rememberedOps.ts'

/** What each product goes by on the Mac of the stand-ins. */
const HERE = {
  music: 'mac:d204824a-c634-4ee4-8211-7907c84474be',
  pro: 'mac:92c9f27c-498a-48ff-894e-a4a816d6bb88',
}
const OLD_MAC = 'mac:old'

/** The identity is stored, and the log under it has 7 ops that tell of a recording. */
function useIdentity(identity: object) {
  // Copies of logs from an earlier test lie in here, too, and could give a new log a number to
  // start from.
  removeFolder(WORKBENCH_HOME)
  replaceJsonFile(SYNC_IDENTITY_PATH, { createdAt: '2026-01-01T10:00:00.000Z', ...identity })
  withIndex((index) => markAnnounced(index, ['memo']))
  rememberLogEnd(7)
}

/**
 * `announced` is 1 while `memo` counts as told, and 0 once that is forgotten.
 */
const state = () => ({
  ...(readJsonFile(SYNC_IDENTITY_PATH) as object),
  isLogOver: !existsSync(LOG_END_PATH),
  announced: withIndex((index) => listAnnouncedSourceIds(index).size),
})

/** As in a process of the product that has just started on a Mac. */
async function startAs(product: string) {
  // Modules from an earlier test may hold what they made of its environment, so they're loaded
  // again, after the stubs.
  vi.resetModules()
  vi.stubEnv('PELLUCRANE_APP', product)
  vi.stubEnv('PELLUCRANE_PLATFORM', 'darwin')
  return (await import('./settleIdentity.ts')).settleIdentity
}

// Vitest calls the function that a `beforeEach` returns once the test is over.
beforeEach(() => () => vi.unstubAllEnvs())

// The third column decides. Where it's empty, the music app's id takes its place: `music` then
// keeps its old id and only notes the derived one, while `pro` moves on to its own.
test.each([
  ['music', OLD_MAC, undefined, OLD_MAC],
  ['music', OLD_MAC, HERE.music, OLD_MAC],
  ['music', OLD_MAC, OLD_MAC, HERE.music],
  ['pro', HERE.music, undefined, HERE.pro],
  ['pro', HERE.pro, HERE.pro, HERE.pro],
] as const)(
  '%s with the id %s, last used where the hardware gives %s, goes by %s after a pass',
  async (product, id, derived, next) => {
    const { refuse, allow } = useStandIns()
    useIdentity({ syncDeviceId: id, ...(derived && { derivedSyncDeviceId: derived }) })
    const settleIdentity = await startAs(product)
    const before = state()
    // Without a hardware id nothing may change. The failure isn't kept either: the same function
    // gets through once `ioreg` answers.
    refuse('ioreg', 'no')
    settleIdentity(withIndex)
    expect(state()).toEqual(before)

    allow('ioreg')
    settleIdentity(withIndex)
    expect(state()).toMatchObject({
      syncDeviceId: next,
      derivedSyncDeviceId: HERE[product],
      isLogOver: next !== id,
      announced: next === id ? 1 : 0,
    })
  },
)

test('a Mac that had a log before it was set up from another one’s copy goes on with that', async () => {
  useStandIns()
  useIdentity({ syncDeviceId: OLD_MAC, derivedSyncDeviceId: OLD_MAC })
  // Any path would do here, since `lastCopiedSeq` goes through the copies of all folders.
  const paths = new ContainerPaths(memoryOf('/shared'))
  for (const [deviceId, seq] of [
    [HERE.music, 4],
    [OLD_MAC, 7],
  ] as const) {
    // `lastCopiedSeq` goes by the device id in the op, not by the folder that the chunk lies in.
    const [op] = opsOf([['08:00', 'note.set', { note: '' }, deviceId]])
    replaceFile(paths.deviceOpChunk(deviceId, seq), serializeChunk(op ? [{ ...op, seq }] : []))
  }
  const settleIdentity = await startAs('music')
  settleIdentity(withIndex)
  // 4 is the last number under this Mac's own id; 7 belongs to the log that it leaves.
  expect(readRememberedEnd()).toBe(4)
})

test('a copied Mac that is killed on the way to its own id, or can’t reach the index, gets there with the next pass', async () => {
  useStandIns()
  useIdentity({ syncDeviceId: OLD_MAC, derivedSyncDeviceId: OLD_MAC })
  const settleIdentity = await startAs('music')
  const held = () => {
    throw new Error('database is locked')
  }
  // The index comes first in a move, so when it throws, the old id is still stored and the next
  // pass starts over.
  expect(() => settleIdentity(held)).toThrow('locked')
  const left = await leftAtChanges(WORKBENCH_HOME, async () => settleIdentity(withIndex))
  const settled = { syncDeviceId: HERE.music, isLogOver: true, announced: 0 }
  expect(state()).toMatchObject(settled)
  // With no states from along the way, the loop below would prove nothing.
  expect(left.length).toBeGreaterThan(2)
  for (const copy of left) {
    removeFolder(WORKBENCH_HOME)
    cpSync(copy, WORKBENCH_HOME, { recursive: true })
    // In a copy from before the identity was stored, the whole move runs again. In one from after
    // it, the ids agree and the pass returns at once.
    settleIdentity(withIndex)
    expect(state()).toMatchObject(settled)
  }
})
