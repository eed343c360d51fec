import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { makeTempFolder, removeFolder, withTempFolder } from './tempFolder.ts'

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
