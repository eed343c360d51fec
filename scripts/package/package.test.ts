/*
 * Checks packaging without running the packager: the options as plain data, the description
 * written for the app, and the helper tools in an imitated bundle. The options come from the real
 * `package.json`, so a change there can fail these tests as well. For the tools, `useBundle` lays
 * out a small checkout and an app's folders, `pack` fills the bundle from the checkout, and `run`
 * starts what was packed, so `pack` has to come first.
 */
import { execFileSync } from 'node:child_process'
import { cpSync, mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { findBuildInfo } from '../../src/app/buildInfo.ts'
import { PRODUCT_IDS, PRODUCTS, resolveProductId } from '../../src/app/product.ts'
import { readJsonFile } from '../../src/filesystem/jsonFile.ts'
import { makeTempFolder, removeFolder, withTempFolder } from '../../src/filesystem/tempFolder.ts'
import { ffmpegBin } from '../../src/runtime/binaries.ts'
import { runChild } from '../../src/runtime/runChild.ts'
import { makeCommand, useStandIns } from '../../test/standIns.ts'
import { publishTargets } from '../publish-build.ts'
import { describeBuild } from './describeBuild.ts'
import { packHelperTools } from './helperTools.ts'
import { type CommonOptions, packagingOptions } from './options.ts'

const ROOT = join(import.meta.dirname, '..', '..')
const { build } = readJsonFile(join(ROOT, 'package.json')) as { build: CommonOptions }
/**
 * The folder for additions needn't exist, since `packagingOptions` merely puts its path into the
 * options.
 */
const optionsFor = (id: 'music' | 'pro', isRelease: boolean) =>
  packagingOptions(build, { product: PRODUCTS[id], isRelease, additions: '/additions' })

test.each(PRODUCT_IDS)('what is packaged for %s lies where it is published from', (id) => {
  const { directories, productName, mac } = optionsFor(id, false)
  const facts: Record<string, string> = { version: '1.2.3', arch: 'arm64', ext: 'dmg' }
  // The packager fills in the name's template later, so the test does it here:
  // `Pellucrane-${version}-${arch}.${ext}` becomes `Pellucrane-1.2.3-arm64.dmg`, which is the name
  // that publishing looks for.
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
  // Equal lengths show that Pro's reasons replace those in `package.json` key by key. A reason
  // under a key that is missing there would make Pro's list longer.
  expect(pro).toHaveLength(music?.length ?? 0)
})

test('a packaged Pro knows that it is Pro, and none is made that could not', () =>
  withTempFolder('pellucrane-test-package-', async (folder) => {
    const [checkout, app] = [join(folder, 'checkout'), join(folder, 'app')]
    mkdirSync(checkout)
    const describe = () => describeBuild(checkout, app, { app: 'pro', release: true })
    const git = (...args: string[]) => execFileSync('git', args, { cwd: checkout })
    // Two cases lack a commit: a folder without a repository, and a repository that is still
    // empty.
    expect(describe).toThrow('git finds no commit')
    git('init', '-q')
    expect(describe).toThrow('git finds no commit')
    git('-c', 'user.name=A', '-c', 'user.email=a@example.org', 'commit', '-q', '--allow-empty', '-m', 'One')
    describe()
    // The environment is passed as empty, so the answer can come only from the description that
    // was just written.
    expect(resolveProductId({}, findBuildInfo(app).app)).toBe('pro')
  }))

/** A checkout with a tool of its own that is portable, one that was compiled for macOS, and ffmpeg; and the bundle that takes them. */
function useBundle({ filters = ' ... ass               V->V       Render ASS subtitles' } = {}) {
  useStandIns()
  const folder = makeTempFolder('pellucrane-test-package-')
  onTestFinished(() => removeFolder(folder))
  const root = join(folder, 'checkout')
  // The apostrophe and the space put the quoting in the launcher's shell script to the test.
  const contents = join(folder, "Singer's App.app", 'Contents')
  mkdirSync(root)
  symlinkSync(join(ROOT, 'dist'), join(root, 'dist'))
  // Linked, the code would find the tools of this checkout.
  for (const name of ['package.json', 'dist/src', 'dist/tools']) {
    cpSync(join(ROOT, name), join(contents, 'Resources', 'app', name), { recursive: true })
  }
  const bin = join(root, 'resources', 'bin')
  // This is a plain file and not a link, so `packHelperTools` writes a launcher in its place. If
  // it were copied instead, running it would end with status 9.
  makeCommand(bin, 'videomake', 'exit 9')
  // The question about filters gets the text of the test, and everything else goes to the real
  // ffmpeg, so the packed one can still make a sound.
  const ffmpeg = `case "$*" in *-filters*) echo '${filters}' ;; *) exec '${ffmpegBin()}' "$@" ;; esac`
  for (const [name, script] of Object.entries({ ffmpeg, soundclassify: 'echo compiled' })) {
    // Links stand for compiled tools. What gets copied is the script they lead to, since
    // `copyProgram` resolves the link first.
    symlinkSync(makeCommand(join(folder, 'cellar'), name, script), join(bin, name))
  }
  // It acts as Node only when the launcher has set the variable, so a launcher that forgot it
  // would fail here.
  makeCommand(
    join(contents, 'MacOS'),
    'App',
    `[ "$ELECTRON_RUN_AS_NODE" = 1 ] && exec '${process.execPath}' "$@"`,
  )
  const packed = join(contents, 'Resources', 'bin')
  return {
    folder,
    pack: () => packHelperTools(root, packed),
    run: async (name: string, ...args: string[]) => {
      const { stdout, stderr } = await runChild(join(packed, name), args)
      return stdout.toString('utf8') + stderr
    },
  }
}

test('a packaged app runs its tools without anything of this machine', async () => {
  const { folder, pack, run } = useBundle()
  await pack()
  expect(await run('soundclassify')).toBe('compiled\n')
  const sound = join(folder, 'a take.wav')
  await run('ffmpeg', '-v', 'error', '-f', 'lavfi', '-i', 'sine=d=1', sound)
  const save = () => run('videomake', sound, join(folder, 'a take.m4a'), '--audio-only')
  // The launcher's `:-` treats an empty variable like one that isn't set, and both lead to the
  // bundle's own ffmpeg.
  for (const unset of [undefined, '']) {
    vi.stubEnv('FFMPEG_PATH', unset)
    expect(await save()).toContain('{"done":true}')
  }
  // Whoever names another one gets it.
  vi.stubEnv('FFMPEG_PATH', '/nowhere/ffmpeg')
  // Nothing lies at that path, so the failure proves that the launcher left the given value alone.
  expect(await save()).toContain('There is no sound')
  vi.unstubAllEnvs()
})

test('a tool that would not start on another Mac is not packaged', async () => {
  const { pack } = useBundle()
  useStandIns().answer('otool', '/opt/homebrew/lib/libx264.dylib /System/Library/Frameworks/Metal')
  // The full stop right after the library's name shows that the system framework, which would
  // follow it, was left out of the list.
  await expect(pack()).rejects.toThrow(/ffmpeg works on this Mac only, since it needs \S+libx264.dylib\./)
})

test('an ffmpeg that would leave out the words on a video is not packaged', async () => {
  // The name "bass" ends in "ass", so a search that didn't ask for the whole word would take this
  // ffmpeg for a good one.
  const { pack } = useBundle({ filters: ' ... bass              A->A       Boost or cut lower frequencies.' })
  await expect(pack()).rejects.toThrow(/ffmpeg can't write on videos/)
})
