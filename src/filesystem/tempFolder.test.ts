import { spawnSync } from 'node:child_process'
import { mkdirSync, readdirSync, renameSync, writeFileSync } from 'node:fs'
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
  const others = [`kpl-windows-${process.ppid}-a1B2c3`, 'kpl-notes-2026', 'song-1-a1B2c3']
  for (const name of others) mkdirSync(join(temp, name))
  writeFileSync(join(left, 'take.wav'), '')
  const name = basename(left).replace(String(process.pid), String(spawnSync('true').pid))
  renameSync(left, join(temp, name))
  expect(readdirSync(temp)).toHaveLength(5)
  await clearAbandonedFolders(temp)
  expect(readdirSync(temp).sort()).toEqual([basename(used), ...others].sort())
})
