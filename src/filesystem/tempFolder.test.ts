/*
 * Tries the temporary folders on a real disk: a failed removal must not spoil finished work, and
 * clearing must take only the folders that nobody uses any more. Both tests work below one folder
 * of their own, which goes at the end.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, readdirSync, renameSync, utimesSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { clearAbandonedFolders, makeTempFolder, removeFolder, withTempFolder } from './tempFolder.ts'

const home = makeTempFolder('temp-folder-test-')
afterAll(() => {
  vi.unstubAllEnvs()
  removeFolder(home)
})

test('work that is done stays done when its folder cannot be removed', async () => {
  const temp = join(home, 'temp')
  mkdirSync(temp)
  vi.stubEnv('TMPDIR', temp)
  const done = withTempFolder('work-', () => {
    // With a file in the parent's place the work folder can't be reached, so removing it fails;
    // that error must not replace the answer.
    removeFolder(temp)
    writeFileSync(temp, 'a file where folders were')
    return 'done'
  })
  expect(await done).toBe('done')
})

test('of the folders that processes work in, those of killed ones are cleared away', async () => {
  const temp = join(home, 'shared')
  const used = makeTempFolder('kpl-stems-', temp)
  const left = makeTempFolder('kpl-full-tx-', temp)
  const others = [`kpl-windows-${process.ppid}-a1B2c3`, 'kpl-stems-a1B2c3', 'kpl-notes-2026', 'song-1-a1B2c3']
  const old = ['kpl-full-tx-a1B2c3', 'kpl-notes-2025']
  for (const name of [...others, ...old]) mkdirSync(join(temp, name))
  // Of an earlier version's folder only its age tells.
  for (const name of old) utimesSync(join(temp, name), 0, 0)
  writeFileSync(join(left, 'take.wav'), '')
  // `spawnSync` returns once its process has ended, so the name now carries the number of one that
  // no longer runs.
  const name = basename(left).replace(String(process.pid), String(spawnSync('true').pid))
  renameSync(left, join(temp, name))
  expect(readdirSync(temp)).toHaveLength(8)
  await clearAbandonedFolders(temp)
  // `kpl-notes-2025` stays despite its age, since its name fits neither pattern.
  expect(readdirSync(temp).sort()).toEqual([basename(used), ...others, 'kpl-notes-2025'].sort())
})
