/*
 * Runs the real set-up as a child process in a small temporary project and judges it by its exit
 * code, what it prints and the files it leaves. Some tests use the machine as it is. Others make
 * the set-up believe that it is on a new Mac, where small shell scripts stand for Homebrew, npm
 * and cmake and log how they were called. Many tests run the set-up twice, since a second run with
 * nothing changed has to be silent.
 */
import { execFileSync, spawn } from 'node:child_process'
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { makeTempFolder, removeFolder } from '../../src/filesystem/tempFolder.ts'
import { makeCommand } from '../../test/standIns.ts'

const ROOT = join(import.meta.dirname, '..', '..')
/**
 * Set anew before each test; the helpers below read it when they are called.
 */
let project = ''

beforeEach(() => {
  project = makeTempFolder('setup-test-')
  for (const name of ['package.json', 'package-lock.json', 'tsconfig.json', 'tsconfig.build.json'])
    cpSync(join(ROOT, name), join(project, name))
  // The scripts are copied, not linked, because they find their root from where they lie: the copy
  // works on the temporary project, not on this checkout.
  cpSync(import.meta.dirname, join(project, 'scripts', 'setup'), { recursive: true })
  // A link is enough, and the installed versions match the copied lock file, so npm has nothing to
  // install.
  symlinkSync(join(ROOT, 'node_modules'), join(project, 'node_modules'))
  mkdirSync(join(project, 'src'))
  mkdirSync(join(project, 'web'))
  writeFileSync(join(project, 'web', 'index.html'), '<p>A window</p>')
  writeFileSync(join(project, 'vite.config.ts'), "export default { root: 'web' }\n")
  for (const name of ['kept', 'dropped']) writeFileSync(source(name), 'export const one: number = 1\n')
})
afterEach(() => removeFolder(project))

const source = (name: string) => join(project, 'src', `${name}.ts`)
const built = (name: string) => existsSync(join(project, 'dist', 'src', `${name}.js`))

/**
 * Resolves even when the set-up fails, so that tests can look at the code. Output and errors are
 * joined in the order in which they arrive.
 */
function setUp(env: NodeJS.ProcessEnv = {}, nodeOptions: readonly string[] = [], purpose = 'start') {
  return new Promise<{ code: number | null; said: string }>((resolve) => {
    const main = join(project, 'scripts', 'setup', 'index.js')
    const child = spawn(process.execPath, [...nodeOptions, main, '--for', purpose], {
      env: { ...process.env, ...env },
    })
    let said = ''
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk) => (said += chunk))
    child.on('close', (code) => resolve({ code, said }))
  })
}

/**
 * Compared in full, so one unexpected line of output fails a test.
 */
const BUILT_ALL = { code: 0, said: 'Compiling the sources\nBuilding the window\n' }
const COMPILED = { code: 0, said: 'Compiling the sources\n' }
const NOTHING_TO_DO = { code: 0, said: '' }

test('compiles what changed, and drops what a removed source had left', async () => {
  expect(await setUp()).toEqual(BUILT_ALL)
  expect(await setUp()).toEqual(NOTHING_TO_DO)
  rmSync(source('dropped'))
  writeFileSync(source('added'), 'export const two = 2\n')
  // The window isn't built again, since nothing in `web` or `src/shared` was touched.
  expect(await setUp()).toEqual(COMPILED)
  expect(['kept', 'added', 'dropped'].map(built)).toEqual([true, true, false])
})

test('of two at once, one works and the other finds it done', async () => {
  const both = await Promise.all([setUp(), setUp()])
  expect(both.map(({ code }) => code)).toEqual([0, 0])
  // The lookahead refuses a second "Compiling" anywhere in the joined output, across lines because
  // of the `s` flag. Which of the two did the work is left open, as is a message about waiting.
  expect(both.map(({ said }) => said).join('')).toMatch(/^(?!.*Compiling.*Compiling).*Compiling/s)
})

test('what a killed set-up left locked opens again', async () => {
  const lock = join(project, 'dist', 'setup.lock')
  mkdirSync(join(project, 'dist'))
  writeFileSync(lock, '')
  // A time in 1970 is far beyond the 15 seconds after which an untouched lock is given up, so the
  // test needn't wait for it.
  utimesSync(lock, 0, 0)
  expect(await setUp()).toEqual(BUILT_ALL)
  expect(existsSync(lock)).toBe(false)
})

test('a missing package manager is told in words, with the next step', async () => {
  // The prefix points into the project because the set-up adds Homebrew's folder to PATH by
  // itself, and on a developer's Mac would find the real one.
  const { code, said } = await setUp({ PATH: '', HOMEBREW_PREFIX: project })
  expect(code).toBe(1)
  expect(said).toMatch(/These are missing: .*espeak-ng.*\n.*nstall .* then run this command again\./)
  // Lines of a stack trace begin like this; a problem that the user can mend is shown without one.
  expect(said).not.toContain('    at ')
})

/** Set-up takes this machine for a Mac; the programs that it starts don't. */
const onMac = (arch = 'arm64') => [
  '--import',
  `data:text/javascript,for (const [name, value] of Object.entries({ platform: 'darwin', arch: '${arch}' })) Object.defineProperty(process, name, { value })`,
]

/** An ffmpeg with the filter that puts words on a video. */
const WRITES = "echo ' .. ass   V->V   Render subtitles'"

/** A new Mac: Homebrew is there and nothing that it brings, and no native part of the database package. */
function useNewMac() {
  const modules = join(project, 'node_modules')
  // Removes only the link, not the packages of this checkout. A real folder takes its place, so
  // that two packages can be made up in it while the others, and npm's own record, stay linked.
  rmSync(modules)
  mkdirSync(modules)
  const made = ['electron', 'better-sqlite3']
  for (const name of readdirSync(join(ROOT, 'node_modules'))) {
    if (!made.includes(name)) symlinkSync(join(ROOT, 'node_modules', name), join(modules, name))
  }
  const write = (name: string, text: string) => {
    mkdirSync(dirname(join(modules, name)), { recursive: true })
    writeFileSync(join(modules, name), text)
  }
  write('electron/package.json', '{ "version": "42.0.0" }')
  // Differs from the number of the Node that runs, so the parts for Electron and for Node get
  // separate places.
  write('electron/abi_version', '146')
  // `path.txt` is what the set-up looks for to tell whether Electron has been fetched.
  write('electron/install.js', "require('fs').writeFileSync(__dirname + '/path.txt', 'Electron')")
  // Runs a script as Node does, with what was built for Electron alone.
  write(
    'electron/cli.js',
    `const [, , flag, script, file] = process.argv
     if (!require('fs').existsSync(__dirname + '/path.txt')) throw new Error('No Electron')
     process.env.RUNTIME = process.env.ELECTRON_RUN_AS_NODE === '1' && flag === '-e' ? 'electron' : 'none'
     process.argv = [process.execPath, file]
     eval(script)`,
  )
  write('better-sqlite3/package.json', '{ "version": "1.0.0", "main": "main.js" }')
  // The native part is a text file here that names the runtime it was built for. Opening a
  // database compares that name with the runtime at work, so a part for Node fails in Electron and
  // the other way round. Without a given file, the place for this Node is read, as `lib/binding`
  // has it.
  write(
    'better-sqlite3/main.js',
    `const { readFileSync } = require('fs')
     module.exports = class {
       constructor(_, { nativeBinding }) {
         const place = __dirname + '/lib/binding/node-v' + process.versions.modules + '-darwin-arm64/better_sqlite3.node'
         const builtFor = readFileSync(nativeBinding ?? place, 'utf8').trim()
         if (builtFor !== (process.env.RUNTIME ?? 'node')) throw new Error('It was built for ' + builtFor)
       }
       close() {}
     }`,
  )
  const bin = join(project, 'bin')
  const log = join(project, 'commands.log')
  const [home, homebrew] = [join(project, 'home'), join(project, 'homebrew')]
  // Lies outside PATH and is reached only through the link that `brew install ffmpeg-full` makes.
  const fullFfmpeg = makeCommand(join(project, 'cellar'), 'ffmpeg', WRITES)
  // As Homebrew does, it names a place for each package, installed or not, and puts this ffmpeg nowhere else.
  makeCommand(
    bin,
    'brew',
    `[ "$1" != --prefix ] || { echo "$HOMEBREW_PREFIX/opt/$2"; exit; }
     echo "brew $*" >> '${log}'
     [ ! -e '${project}/offline' ] || { echo 'No network' >&2; exit 1; }
     case "$2" in
       ffmpeg-full) mkdir -p "$HOMEBREW_PREFIX/opt/$2/bin" && ln -sf '${fullFfmpeg}' "$HOMEBREW_PREFIX/opt/$2/bin" ;;
       *) for name in espeak-ng whisper-cli; do ln -s /bin/sh '${bin}'/$name; done ;;
     esac`,
  )
  // A new npm ends at a flag that it doesn't know.
  makeCommand(
    bin,
    'npm',
    `echo "npm $*, on $PATH" >> '${log}'
     case "$*" in *--nodedir*) exit 1 ;; esac
     mkdir -p node_modules/better-sqlite3/build/Release
     echo "\${npm_config_runtime:-node}" > node_modules/better-sqlite3/build/Release/better_sqlite3.node`,
  )
  // Says that the processor is Apple's, and fails for any other question.
  makeCommand(bin, 'sysctl', '[ "$*" = "-n hw.optional.arm64" ] && echo 1')
  // PATH holds nothing but this folder, so the shell and the tools that the scripts call must be
  // in it.
  for (const name of ['sh', 'mkdir', 'ln']) symlinkSync(`/bin/${name}`, join(bin, name))
  // HOME is moved as well because the cache for built parts lies under it: it starts empty, and
  // the developer's own stays untouched.
  return {
    env: { PATH: bin, HOME: home, HOMEBREW_PREFIX: homebrew },
    // Sorted, since steps that run at the same time log in no fixed order.
    commands: () => readFileSync(log, 'utf8').trimEnd().split('\n').sort(),
  }
}

test('a new Mac gets everything that the app needs, Electron a database part of its own', async () => {
  const { env, commands } = useNewMac()
  expect(await setUp(env, onMac())).toMatchObject({ code: 0 })
  const path = `${env.PATH}:${env.HOMEBREW_PREFIX}/bin`
  // The same rebuild comes twice, once for Node and once for Electron. The PATH in the log shows
  // that Homebrew's folder is added behind the user's own.
  expect(commands()).toEqual([
    'brew install espeak-ng whisper-cpp',
    'brew install ffmpeg-full',
    `npm rebuild better-sqlite3 --ignore-scripts=false, on ${path}`,
    `npm rebuild better-sqlite3 --ignore-scripts=false, on ${path}`,
  ])
  expect(await setUp(env, onMac())).toEqual(NOTHING_TO_DO)
})

test('on a Mac an ffmpeg that writes on videos takes the place of any other but a file of the developer', async () => {
  const { env, commands } = useNewMac()
  const tool = join(project, 'resources', 'bin', 'ffmpeg')
  const opt = join(env.HOMEBREW_PREFIX, 'opt')
  const full = join(opt, 'ffmpeg-full', 'bin', 'ffmpeg')
  const offline = join(project, 'offline')
  // A near miss: "bass" contains "ass", so a search for the bare letters would take this ffmpeg
  // for a fitting one.
  const lacksTheFilter = "echo ' .. bass   A->A   Boost low frequencies'"
  const onPath = makeCommand(env.PATH, 'ffmpeg', lacksTheFilter)
  // A lesser ffmpeg is no failure: the code stays 0 and only a message tells what videos will
  // lack.
  const lacking = { code: 0, said: expect.stringMatching(/videos (will )?lack their title and your name/) }

  expect(await setUp(env, onMac())).toMatchObject({ code: 0 })
  expect(readlinkSync(tool)).toBe(full)
  // As an earlier set-up left it.
  rmSync(tool)
  // A link to the lesser ffmpeg is replaced without a word and without asking brew again, hence
  // the single ffmpeg command in the log.
  symlinkSync(onPath, tool)
  expect(await setUp(env, onMac())).toEqual(NOTHING_TO_DO)
  expect(readlinkSync(tool)).toBe(full)
  expect(commands().filter((command) => command.includes('ffmpeg'))).toHaveLength(1)

  // With the full ffmpeg gone and no network, the set-up falls back to the one on PATH. Once the
  // network is back, the next run installs the full one and links it again.
  rmSync(opt, { recursive: true })
  writeFileSync(offline, '')
  expect(await setUp(env, onMac())).toEqual(lacking)
  expect(readlinkSync(tool)).toBe(onPath)
  rmSync(offline)
  expect(await setUp(env, onMac())).toEqual({ code: 0, said: 'Installing with brew: ffmpeg-full\n' })
  expect(readlinkSync(tool)).toBe(full)
  // As when Homebrew has removed a library that it needs.
  makeCommand(dirname(realpathSync(full)), 'ffmpeg', 'exit 1')
  // The link still leads to a file, but the program fails when run, so being there isn't enough.
  expect(await setUp(env, onMac())).toEqual(lacking)
  expect(readlinkSync(tool)).toBe(onPath)

  for (const [script, outcome] of [
    [lacksTheFilter, lacking],
    [WRITES, NOTHING_TO_DO],
  ] as const) {
    // The link goes first, so that a regular file takes its place. Such a file is the developer's:
    // it is kept whether or not it has the filter, and only the message differs.
    rmSync(tool)
    makeCommand(dirname(tool), 'ffmpeg', script)
    expect(await setUp(env, onMac())).toEqual(outcome)
    expect(readFileSync(tool, 'utf8')).toContain(script)
  }

  rmSync(tool)
  makeCommand(env.PATH, 'ffmpeg', WRITES)
  // The ffmpeg on PATH now has the filter, so it is linked with nothing installed and nothing to
  // tell.
  expect(await setUp(env, onMac())).toEqual(NOTHING_TO_DO)
  expect(readlinkSync(tool)).toBe(onPath)
})

test('what is packaged on a Mac brings a whisper-cli that needs no Homebrew', async () => {
  const { env, commands } = useNewMac()
  // Builds what it was told to, as a program that says by which options.
  const cellar = join(project, 'cellar')
  // The first call, which configures, writes a script that prints its own arguments; the `--build`
  // call copies it to the target's name. Running the finished whisper-cli thus shows the options
  // it was configured with.
  makeCommand(
    cellar,
    'cmake',
    `if [ "$1" = --build ]; then cp "$2/options" "$2/bin/$4"
     else mkdir -p "$4/bin"; printf '#!/bin/sh\\necho %s' "'$*'" > "$4/options"; chmod +x "$4/options"; fi`,
  )
  for (const name of ['cp', 'chmod']) symlinkSync(`/bin/${name}`, join(env.PATH, name))
  const { minimumSystemVersion } = JSON.parse(readFileSync(join(ROOT, 'package.json'), 'utf8')).build.mac
  const tool = join(project, 'resources', 'bin', 'whisper-cli')

  expect(await setUp(env, onMac())).toMatchObject({ code: 0 })
  // For a plain start Homebrew's whisper-cli is linked, here a link to the shell. Both sides are
  // resolved because `/bin/sh` may be a link itself.
  expect(realpathSync(tool)).toBe(realpathSync('/bin/sh'))
  // This brew brings cmake alone, which was missing from PATH until now.
  makeCommand(
    env.PATH,
    'brew',
    `echo "brew $*" >> '${join(project, 'commands.log')}'; ln -s '${cellar}/cmake' '${env.PATH}'`,
  )
  expect(await setUp(env, onMac(), 'package')).toMatchObject({ code: 0 })
  expect(commands()).toContain('brew install cmake')
  const options = execFileSync(tool, { encoding: 'utf8' })
  // The space at the end makes the whole value count: looking for 14.0 wouldn't accept 14.01.
  expect(options).toContain(`-DCMAKE_OSX_DEPLOYMENT_TARGET=${minimumSystemVersion} `)
  expect(options).toContain('-DBUILD_SHARED_LIBS=OFF ')
  // Once built for packaging, the program also serves a plain start, which doesn't put Homebrew's
  // link back.
  for (const purpose of ['start', 'package'])
    expect(await setUp(env, onMac(), purpose)).toEqual(NOTHING_TO_DO)
})

test('a Node for Intel is refused on Apple silicon, with the way out', async () => {
  const { env } = useNewMac()
  const { code, said } = await setUp(env, onMac('x64'))
  expect(code).toBe(1)
  // The dot matches no line break, so this one line is all that is said: the refusal comes before
  // any step has begun.
  expect(said).toMatch(/^The Node at .* is made for Intel, .* Install the one for Apple silicon .*\n$/)
})

test('a source that is no code fails the set-up, this time and the next', async () => {
  // Broken syntax, not a wrong type: types aren't checked here, so a type error wouldn't stop the
  // compiler.
  writeFileSync(source('kept'), 'export const = 1\n')
  // The second run shows that a failed one leaves no stamp; otherwise it would pass as having
  // nothing to do.
  for (const _ of [1, 2]) {
    const { code, said } = await setUp()
    expect(code).toBe(1)
    expect(said).toContain('src/kept.ts(1,')
  }
})
