import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { testerMac } from './gates.ts'

afterEach(() => void vi.unstubAllEnvs())

test('whoever builds the app is a tester, and so is a Mac for as long as it is marked', () =>
  withTempFolder('pellucrane-tester-', (folder) => {
    const marker = join(folder, 'marker')
    expect(testerMac(marker)).toBe(true)
    vi.stubEnv('PELLUCRANE_PACKAGED', '1')
    expect(testerMac(marker)).toBe(false)
    writeFileSync(marker, '')
    expect(testerMac(marker)).toBe(true)
    rmSync(marker)
    expect(testerMac(marker)).toBe(false)
  }))
