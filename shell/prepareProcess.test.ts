import { join } from 'node:path'
import { expect, test } from 'vitest'
import { prepareProcess } from './prepareProcess.ts'
import { createFakeHost } from './testing/fakeHost.ts'

test.each([
  [false, {}, {}],
  [true, {}, { PELLUCRANE_PACKAGED: '1', PELLUCRANE_PRODUCTION: '1' }],
  [true, { PELLUCRANE_PRODUCTION: '' }, { PELLUCRANE_PACKAGED: '1', PELLUCRANE_PRODUCTION: '1' }],
  [true, { PELLUCRANE_PRODUCTION: '0' }, { PELLUCRANE_PACKAGED: '1', PELLUCRANE_PRODUCTION: '0' }],
])('packaged: %s, started with %o', (isPackaged, env, expected) => {
  prepareProcess(createFakeHost('/data', { isPackaged }).host, env)
  expect(env).toEqual(expected)
})

test('the window keeps its data beside the library, or where the launch says', () => {
  const folderOf = (hasSwitch: boolean) => {
    const { host } = createFakeHost('/named', { hasSwitch: () => hasSwitch })
    prepareProcess(host, {})
    return host.dataFolder()
  }
  expect([folderOf(false), folderOf(true)]).toEqual([join('/named', 'support', 'PelluCrane'), '/named'])
})
