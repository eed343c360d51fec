import { execFileSync } from 'node:child_process'
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { findBuildInfo } from '../../src/app/buildInfo.ts'
import { PRODUCT_IDS, PRODUCTS, resolveProductId } from '../../src/app/product.ts'
import { readJsonFile } from '../../src/filesystem/jsonFile.ts'
import { makeTempFolder, removeFolder, withTempFolder } from '../../src/filesystem/tempFolder.ts'
import { runChild } from '../../src/runtime/runChild.ts'
import { makeCommand, useStandIns } from '../../test/standIns.ts'
import { publishTargets } from '../publish-build.ts'
import { describeBuild } from './describeBuild.ts'
import { packHelperTools } from './helperTools.ts'
import { type CommonOptions, packagingOptions } from './options.ts'

const ROOT = join(import.meta.dirname, '..', '..')
const { build } = readJsonFile(join(ROOT, 'package.json')) as { build: CommonOptions }
const optionsFor = (id: 'music' | 'pro', isRelease: boolean) =>
  packagingOptions(build, { product: PRODUCTS[id], isRelease, additions: '/additions' })

test.each(PRODUCT_IDS)('what is packaged for %s lies where it is published from', (id) => {
  const { directories, productName, mac } = optionsFor(id, false)
  const facts: Record<string, string> = { version: '1.2.3', arch: 'arm64', ext: 'dmg' }
  expect(publishTargets(id, '1.2.3')).toMatchObject({
    releaseDir: directories.output,
    appBundle: `${productName}.app`,
    fileName: mac.artifactName.replace(/\$\{(\w+)\}/g, (_, name) => facts[name] ?? ''),
  })
})

test('each product has updates of its own, and a build for a trial has none', () => {
  const feeds = PRODUCT_IDS.map((id) => optionsFor(id, true).publish?.url)
  expect(feeds.map((url) => url?.split('/').at(-1))).toEqual(['updates', 'updates-pro'])
  expect(optionsFor('music', false).publish).toBeNull()
})

test('what macOS says of Pro is about memos, not about music', () => {
  const wordsFor = (id: 'music' | 'pro') => {
    const { category, extendInfo } = optionsFor(id, true).mac
    return [category, ...Object.values(extendInfo)]
  }
  const [music, pro] = PRODUCT_IDS.map(wordsFor)
  const isAboutMusic = expect.stringMatching(/music|\btune|\btakes\b|lyrics/)
  expect(music).toContainEqual(isAboutMusic)
  expect(pro).not.toContainEqual(isAboutMusic)
  expect(pro).toHaveLength(music?.length ?? 0)
})

test('a packaged Pro knows that it is Pro, and none is made that could not', () =>
  withTempFolder('pellucrane-test-package-', async (folder) => {
    const [checkout, app] = [join(folder, 'checkout'), join(folder, 'app')]
    mkdirSync(checkout)
    const describe = () => describeBuild(checkout, app, { app: 'pro', release: true })
    const git = (...args: string[]) => execFileSync('git', args, { cwd: checkout })
    expect(describe).toThrow('git finds no commit')
    git('init', '-q')
    expect(describe).toThrow('git finds no commit')
    git('-c', 'user.name=A', '-c', 'user.email=a@example.org', 'commit', '-q', '--allow-empty', '-m', 'One')
    describe()
    expect(resolveProductId({}, findBuildInfo(app).app)).toBe('pro')
  }))

/** A checkout with a portable tool of its own, one compiled for macOS and one from elsewhere, and the bundle that takes them. */
function useBundle() {
  const folder = makeTempFolder('pellucrane-test-package-')
  onTestFinished(() => removeFolder(folder))
  const root = join(folder, 'checkout')
  const contents = join(folder, "Singer's App.app", 'Contents')
  for (const app of [root, join(contents, 'Resources', 'app')]) {
    for (const name of ['greet', 'listen']) {
      mkdirSync(join(app, 'dist', 'tools', name), { recursive: true })
      writeFileSync(join(app, 'dist', 'tools', name, 'main.js'), 'console.log(process.argv.slice(2).join())')
    }
  }
  const bin = join(root, 'resources', 'bin')
  makeCommand(bin, 'greet', 'exit 9')
  for (const name of ['ffmpeg', 'listen']) {
    symlinkSync(makeCommand(join(folder, 'cellar'), name, `echo ${name}`), join(bin, name))
  }
  makeCommand(
    join(contents, 'MacOS'),
    'App',
    `[ "$ELECTRON_RUN_AS_NODE" = 1 ] && exec '${process.execPath}' "$@"`,
  )
  const packed = join(contents, 'Resources', 'bin')
  return {
    pack: () => packHelperTools(root, packed),
    run: async (name: string, ...args: string[]) =>
      (await runChild(join(packed, name), args)).stdout.toString('utf8').trim(),
  }
}

test('a packaged app runs its tools without anything of this machine', async () => {
  useStandIns()
  const { pack, run } = useBundle()
  await pack()
  expect(await run('greet', 'a take', '2')).toBe('a take,2')
  expect(await run('ffmpeg')).toBe('ffmpeg')
  expect(await run('listen', 'a take')).toBe('listen')
})

test('a tool that would not start on another Mac is not packaged', async () => {
  useStandIns().answer('otool', '/opt/homebrew/lib/libx264.dylib /System/Library/Frameworks/Metal')
  await expect(useBundle().pack()).rejects.toThrow(
    /ffmpeg works on this Mac only, since it needs \S+libx264.dylib\./,
  )
})
