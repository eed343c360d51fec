import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { repoRootFromDir } from '../filesystem/repoRoot.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { runChild } from '../runtime/runChild.ts'
import { appVersion, findBuildInfo, readPackageVersion } from './buildInfo.ts'
import { resolveEdition } from './edition.ts'
import { brandNameFor, PRODUCTS, resolveProductId } from './product.ts'
import { isProductionMode } from './productionMode.ts'

test('the launch beats the build in choosing the product', () => {
  expect(resolveProductId({ PELLUCRANE_APP: 'pro' }, 'music')).toBe('pro')
  expect(resolveProductId({ PELLUCRANE_APP: 'Pro' }, 'pro')).toBe('pro')
  expect(resolveProductId({ PELLUCRANE_APP: 'Pro' }, null)).toBe('music')
})

test('people see another spelling than the folder in Notes has', () => {
  expect(brandNameFor(PRODUCTS.pro)).toBe('Pellucrane Pro')
  expect(PRODUCTS.pro.displayName).toBe('PelluCrane Pro')
})

test('only a checkout may try the other edition', () => {
  expect(resolveEdition(PRODUCTS.music, { PELLUCRANE_EDITION: 'work' })).toBe('work')
  expect(resolveEdition(PRODUCTS.music, { PELLUCRANE_EDITION: 'work', PELLUCRANE_PACKAGED: '1' })).toBe(
    'music',
  )
  expect(resolveEdition(PRODUCTS.music, { PELLUCRANE_EDITION: 'pro' })).toBe('music')
})

test.each([
  ['1', '2026-01-01', true],
  ['true', '2026-01-01', true],
  ['0', '2027-01-01', false],
  ['yes', '2027-01-01', true],
  [undefined, '2026-09-12T03:59:59Z', false],
  [undefined, '2026-09-12T04:00:00Z', true],
])('production %s at %s is %s', (asked, now, expected) => {
  expect(isProductionMode(asked === undefined ? {} : { PELLUCRANE_PRODUCTION: asked }, new Date(now))).toBe(
    expected,
  )
})

describe('build information', () => {
  const inFolder = (work: (root: string) => Promise<void> | void) => withTempFolder('pellucrane-test-', work)
  const writeBuild = (root: string, info: object) => {
    mkdirSync(join(root, 'dist'))
    writeFileSync(join(root, 'dist', 'build-info.json'), JSON.stringify(info))
  }

  test('comes from the build when it names its commit', () =>
    inFolder((root) => {
      writeBuild(root, { commit: 'abc1234', dirty: 'yes', app: 'pro', release: true, builtAt: '2026-10-30' })
      expect(findBuildInfo(root)).toEqual({
        commit: 'abc1234',
        dirty: false,
        source: 'build',
        app: 'pro',
        release: true,
      })
    }))

  test('else from the checkout, else from nowhere', () =>
    inFolder(async (root) => {
      writeBuild(root, { commit: '', app: 'pro' })
      const unknown = { commit: null, dirty: false, source: null, app: null, release: false }
      expect(findBuildInfo(root)).toEqual(unknown)
      const git = async (...args: string[]) => {
        const identity = ['-c', 'user.name=Test', '-c', 'user.email=test@example.org']
        expect((await runChild('git', [...identity, ...args], { cwd: root })).code).toBe(0)
      }
      await git('init', '-q')
      await git('add', '.')
      await git('commit', '-qm', 'first')
      expect(findBuildInfo(root)).toMatchObject({ source: 'git', dirty: false, app: null })
      writeFileSync(join(root, 'new'), '')
      expect(findBuildInfo(root)).toMatchObject({
        commit: expect.stringMatching(/^[0-9a-f]{7}$/),
        dirty: true,
      })
    }))

  test('the version is read from package.json, or stands in', () =>
    inFolder((root) => {
      expect(readPackageVersion(root)).toBe('0.0.0')
      writeFileSync(join(root, 'package.json'), '{"version": ""}')
      expect(readPackageVersion(root)).toBe('')
      expect(appVersion()).toMatch(/^\d+\.\d+\.\d+/)
    }))
})

test('the root is the same from sources and from the build', () => {
  expect(repoRootFromDir('/apps/dist-x/src/app')).toBe('/apps/dist-x')
  expect(repoRootFromDir('/apps/x/dist/src/app')).toBe('/apps/x')
})
