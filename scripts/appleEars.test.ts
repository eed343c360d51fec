import { cpSync, mkdirSync, readdirSync, readFileSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { readJsonFile } from '../src/filesystem/jsonFile.ts'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'
import { runChild } from '../src/runtime/runChild.ts'
import { useStandIns } from '../test/standIns.ts'
import { buildAppleEars } from './appleEars.ts'

const ROOT = join(import.meta.dirname, '..')

const answer = (value: unknown) => `grep -q song "$1" && echo '${JSON.stringify(value)}'`
/**
 * One frame with speech above 0 is enough, so the empty first frame does no harm.
 */
const HEARS_SPEECH = answer([
  { time: 0, labels: {} },
  { time: 1.5, labels: { speech: 0.9 } },
])
const transcript = (text: string) => ({ text, locale: 'en-US', results: [{ text, words: [] }] })
const HEARS_WORDS = answer(transcript('An idea for a song'))

/** A Mac whose compiler takes a shell script for Swift. */
function useMac() {
  const folder = makeTempFolder('pellucrane-test-ears-')
  onTestFinished(() => removeFolder(folder))
  const standIns = useStandIns()
  // The arguments come as -o, the file, the data format and the sentence, so this writes the
  // fourth into the second. A changed order in the build has to be followed here.
  standIns.replace('say', 'printf %s "$4" > "$2"')
  const compiled = join(folder, 'compiled')
  // The fourth argument is the source and the sixth the program. A source that contains error:
  // fails as a compile error would, with that line on stderr; others are copied and made
  // executable. The arguments are logged first, so failed compilations count too.
  standIns.replace(
    'swiftc',
    `echo "$*" >> '${compiled}'; grep -n 'error:' "$4" >&2 && exit 1; cp "$4" "$6" && chmod +x "$6"`,
  )
  // Must exist before the first call of news, which reads it even when nothing was compiled.
  writeFileSync(compiled, '')
  const tools = join(folder, 'tools')
  const write = (name: string, script: string) => {
    mkdirSync(join(tools, name), { recursive: true })
    writeFileSync(join(tools, name, 'main.swift'), `#!/bin/sh\n${script}\n`)
  }
  write('soundclassify', HEARS_SPEECH)
  write('speechtranscribe', HEARS_WORDS)
  const cache = join(folder, 'cache')
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  onTestFinished(() => log.mockRestore())
  return {
    folder,
    cache,
    write,
    // The version is part of the hash that names each program, so a new one makes both count as
    // not yet built.
    setMacosVersion: (version: string) => standIns.replace('sw_vers', `echo ${version}`),
    /** The names of those that passed. */
    build: async (patienceMs?: number) =>
      Object.keys(await buildAppleEars({ tools, cache, ...(patienceMs && { patienceMs }) })),
    /** What was compiled, and which lines were told, since it was last asked. */
    news() {
      const calls = readFileSync(compiled, 'utf8')
      // Emptied after reading, so that the next call tells just what came since.
      writeFileSync(compiled, '')
      // Leaves out the line that announces a build, which is no failure.
      const told = log.mock.calls.flat().filter((line) => line.includes('left out'))
      log.mockClear()
      // Both are compiled at the same time, so the names are sorted to compare them in a fixed
      // order.
      return {
        compiled: [...calls.matchAll(/(\w+)\/main\.swift/g)].map(([, name]) => name).sort(),
        told,
        calls,
      }
    },
  }
}

const BOTH = ['soundclassify', 'speechtranscribe']

test('is compiled only when its source or macOS has changed', async () => {
  const mac = useMac()
  // The steps share one cache and build on each other. A shell comment changes the hash of the
  // source but not what the program does, so the third step recompiles that one alone.
  const steps: [change: () => void, compiled: string[]][] = [
    [() => {}, BOTH],
    [() => {}, []],
    [() => mac.write('soundclassify', `${HEARS_SPEECH} # better`), ['soundclassify']],
    [() => mac.setMacosVersion('26.4'), BOTH],
    [() => {}, []],
  ]
  for (const [change, compiled] of steps) {
    change()
    expect(await mac.build()).toEqual(BOTH)
    expect(mac.news()).toMatchObject({ compiled, told: [] })
  }
})

test('runs on the oldest macOS that the packaged app takes', async () => {
  const mac = useMac()
  await mac.build()
  const { build } = readJsonFile(join(ROOT, 'package.json')) as { build: { mac: Record<string, string> } }
  // The space after the version ends the argument, so a longer version that merely begins alike
  // does not match.
  expect(mac.news().calls).toContain(`-apple-macosx${build.mac.minimumSystemVersion} `)
})

// The rows fail at different points: in the compiler, by an exit code, by a signal that leaves no
// code, and by an answer that arrives but shows no speech or no letters.
test.each([
  [
    'soundclassify',
    "main.swift:3:1: error: cannot find 'SNRequest' in scope",
    "cannot find 'SNRequest' in scope",
  ],
  ['soundclassify', 'echo "no classifier" >&2; exit 1', 'no classifier'],
  ['soundclassify', 'kill -9 $$', 'it crashed'],
  ['soundclassify', answer([{ time: 0, labels: { music: 0.9 } }]), 'did not understand'],
  ['soundclassify', 'echo oops', 'did not understand'],
  ['speechtranscribe', 'echo "this Mac has no recogniser" >&2; exit 2', 'this Mac has no recogniser'],
  ['speechtranscribe', answer(transcript(' ')), 'did not understand'],
  ['speechtranscribe', answer({ ...transcript('An idea'), locale: '' }), 'did not understand'],
])('%s is left out when it does `%s`', async (name, script, reason) => {
  const mac = useMac()
  mac.write(name, script)
  const other = BOTH.filter((one) => one !== name)
  expect(await mac.build()).toEqual(other)
  // The reason goes into the pattern unescaped, so a new row must avoid characters with a meaning
  // there.
  const told = [expect.stringMatching(new RegExp(`^macOS's own ${name} is left out.*${reason}.*$`))]
  expect(mac.news()).toMatchObject({ compiled: BOTH, told })
  // Nobody waits for it again at each start, but what was at fault may be mended some day.
  expect(await mac.build()).toEqual(other)
  // The fresh failure file holds back another try, and nothing is logged again.
  expect(mac.news()).toMatchObject({ compiled: [], told: [] })
  for (const file of readdirSync(mac.cache)) {
    // Dates the failure to 1970, so it is older than the 24 hours after which a program is tried
    // again.
    if (file.endsWith('.failed')) utimesSync(join(mac.cache, file), 0, 0)
  }
  await mac.build()
  // The other program still lies in the cache, so just the failed one is compiled.
  expect(mac.news()).toMatchObject({ compiled: [name], told })
})

test('one that hangs is given up', async () => {
  const mac = useMac()
  // With exec the sleep takes the place of the shell, so stopping the child at the timeout stops
  // the sleep itself.
  for (const name of BOTH) mac.write(name, 'exec sleep 600')
  // The 100 ms apply to the compiled program alone; speaking and compiling keep the long default.
  expect(await mac.build(100)).toEqual([])
  expect(mac.news().told).toEqual([expect.stringContaining('hung'), expect.stringContaining('hung')])
})

test('without a voice to try them by, both are left out', async () => {
  const mac = useMac()
  useStandIns().replace('say', 'echo "no voices" >&2; exit 1')
  expect(await mac.build()).toEqual([])
  // Each build waits for the spoken sentence before it compiles, so a failed voice stops both
  // ahead of the compiler.
  expect(mac.news()).toMatchObject({
    compiled: [],
    told: BOTH.map(() => expect.stringContaining('no voices')),
  })
})

test('set-up on a Mac gives the app what passed, and the portable program again once that fails', async () => {
  const mac = useMac()
  cpSync(join(ROOT, 'scripts', 'setup'), join(mac.folder, 'scripts', 'setup'), { recursive: true })
  symlinkSync(join(ROOT, 'dist'), join(mac.folder, 'dist'))
  for (const name of BOTH) writeFileSync(join(mac.folder, 'tools', name, 'main.ts'), '')
  const node = join(mac.folder, 'node')
  // This link comes first in PATH, and the launcher has to name it rather than the file it leads
  // to.
  symlinkSync(process.execPath, node)
  // The platform is set before the scripts are loaded, which takes dynamic imports: static ones
  // would run first.
  const script = `
    Object.defineProperty(process, 'platform', { value: 'darwin' })
    const { provideAppleEars } = await import('./scripts/setup/appleEars.js')
    const { writeLaunchers } = await import('./scripts/setup/tools.js')
    writeLaunchers(await provideAppleEars())`
  const tool = join(mac.folder, 'resources', 'bin', 'speechtranscribe')
  const setUp = async () => {
    // HOME leads into the temporary folder, so that what set-up keeps there is removed with it.
    const env = { ...process.env, HOME: mac.folder, PATH: `${mac.folder}:${process.env.PATH}` }
    const args = ['--input-type=module', '--eval', script]
    expect(await runChild(process.execPath, args, { cwd: mac.folder, env })).toMatchObject({
      code: 0,
      stderr: '',
    })
    const { code, stdout, stderr } = await runChild(tool, [join(mac.folder, 'tools', 'song')])
    return { code, said: stdout.toString('utf8') + stderr }
  }
  writeFileSync(join(mac.folder, 'tools', 'song'), 'a song')
  const apple = { code: 0, said: expect.stringContaining('An idea for a song') }
  expect(await setUp()).toEqual(apple)
  // The second run finds the program in the cache and must write a launcher that works as well.
  expect(await setUp()).toEqual(apple)
  // The new source gets a new hash, so the program that passed before no longer counts; this one
  // fails its trial, and the launcher leads to the portable program, which ends with 2 here.
  mac.write('speechtranscribe', 'exit 1')
  expect(await setUp()).toEqual({ code: 2, said: expect.stringContaining('on-device speech recognition') })
  // An update of Node removes the file to which this leads.
  expect(readFileSync(tool, 'utf8')).toContain(`exec '${node}' `)
})
