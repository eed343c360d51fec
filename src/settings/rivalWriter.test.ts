import { writeFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { readSettings, writeSettings } from './settings.ts'

// Another process replaces the file in the moment after ours did.
vi.mock('../filesystem/jsonFile.ts', async (load) => {
  const real = await load<typeof import('../filesystem/jsonFile.ts')>()
  const replaceJsonFile = (path: string, value: unknown) => {
    real.replaceJsonFile(path, value)
    writeFileSync(path, '{"speechGateDbfs": -60}')
  }
  return { ...real, replaceJsonFile }
})

test('a write that is overtaken at once is not taken for what the file says', () => {
  writeSettings({ speechGateDbfs: -50 })
  expect(readSettings().speechGateDbfs).toBe(-60)
})
