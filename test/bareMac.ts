/*
 * Sets up a pretend Mac in a temporary folder, on which the project's own commands can be run from
 * a fresh clone. It fills separate folders with the clone, the system's commands, what npm
 * downloads and what Homebrew installs, and puts shell scripts in place of the tools that would
 * fetch or compile. Those scripts only bring things into place when they are called, so a command
 * that skips a step finds its result missing. Commands then run with an environment that points to
 * these folders.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { basename, delimiter, dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { onTestFinished } from 'vitest'
import { readJsonFile } from '../src/filesystem/jsonFile.ts'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'
import { ffmpegBin, findOnPath, whisperCppBin } from '../src/runtime/binaries.ts'
import { HEARD } from './memoLibrary.ts'
import { CHECKOUT, runFirst } from './serverProcess.ts'
import { makeCommand, useStandIns } from './standIns.ts'

/** Only the `node` on PATH is one for Apple silicon. What it starts by its own full path has to run here. */
const ON_APPLE_SILICON = runFirst(`
  for (const [name, value] of Object.entries({ platform: 'darwin', arch: 'arm64' }))
    Object.defineProperty(process, name, { value })`)

/** A new Mac hasn't got them, whatever this machine has. */
const FROM_HOMEBREW = ['ffmpeg', 'espeak-ng', 'whisper-cli', 'cmake']

const ELECTRON_ABI = '146'
const NATIVE_PARTS = 'better-sqlite3/lib/binding'
/**
 * Names the folder for the Node that runs the tests, such as node-v127-linux-x64 for modules
 * version 127.
 */
const RUNTIME = `node-v${process.versions.modules}-${process.platform}-${process.arch}`

/** What npm downloads: of two packages only what isn't made for one machine, and a program that is Electron to the app. */
function makeNodeModules(folder: string, electronStandIn: string) {
  const modules = join(CHECKOUT, 'node_modules')
  const write = (name: string, text: string) => writeFileSync(join(folder, 'electron', name), text)
  mkdirSync(join(folder, 'electron'), { recursive: true })
  for (const name of readdirSync(modules)) {
    if (!['electron', 'better-sqlite3'].includes(name)) {
      symlinkSync(join(modules, name), join(folder, name))
    }
  }
  cpSync(join(modules, 'better-sqlite3'), join(folder, 'better-sqlite3'), {
    recursive: true,
    // Goes by the last part of the path at any depth, and a refused folder is left out with all
    // that's in it.
    filter: (path) => !['binding', 'build', 'deps', 'src'].includes(basename(path)),
  })
  // The app's process is Node here, so it would look for the part that Node has.
  if (process.platform !== 'darwin') {
    mkdirSync(join(folder, NATIVE_PARTS))
    // The target is relative to the binding folder and isn't there yet. The link leads somewhere
    // once the part for Electron has been put beside it.
    symlinkSync(`node-v${ELECTRON_ABI}-darwin-arm64`, join(folder, NATIVE_PARTS, RUNTIME))
  }
  write('package.json', '{ "version": "42.0.0" }')
  write('abi_version', ELECTRON_ABI)
  // Only this script writes path.txt, and index.js throws without it, so Electron can't be started
  // before its install step has run.
  write('install.js', "require('fs').writeFileSync(__dirname + '/path.txt', 'Electron')")
  write(
    'index.js',
    `if (!require('fs').existsSync(__dirname + '/path.txt')) throw new Error('Electron was never fetched')
     module.exports = __dirname + '/dist/electron'`,
  )
  write(
    'cli.js',
    `const { status } = require('child_process').spawnSync(require('./'), process.argv.slice(2), { stdio: 'inherit' })
     process.exitCode = status ?? 1`,
  )
  makeCommand(
    join(folder, 'electron', 'dist'),
    'electron',
    `[ "$ELECTRON_RUN_AS_NODE" = 1 ] && exec '${process.execPath}' "$@"
     exec '${process.execPath}' --import '${electronStandIn}' "$@"`,
  )
}

/**
 * A Mac with Node, Homebrew, Apple's compiler and a new clone of the project. Homebrew and npm bring what this machine has,
 * and what is compiled answers as the real programs do.
 */
export function useBareMac() {
  const { state, pathOf, replace, answer } = useStandIns()
  const folder = makeTempFolder('pellucrane-bare-mac-')
  // Vitest runs these in reverse order, so the folder goes only after the commands started in it
  // have been stopped.
  onTestFinished(() => removeFolder(folder))
  const [clone, system, homebrew, downloads] = ['clone', 'system', 'homebrew', 'downloads'].map((name) =>
    join(folder, name),
  ) as [string, string, string, string]

  const made = ['.git', 'node_modules', 'dist', 'web/dist', 'resources', 'release', 'release-pro']
  const isMade = new Set(made.map((name) => join(CHECKOUT, name)))
  // Whole paths are compared, so web/dist is left out because it's listed, not because of its
  // name.
  cpSync(CHECKOUT, clone, { recursive: true, filter: (path) => !isMade.has(path) })
  makeNodeModules(downloads, pathToFileURL(pathOf('electron.js')).href)

  mkdirSync(system)
  // A name can be in both places, and linking it twice would throw. The Homebrew tools are passed
  // over even if this machine has them.
  for (const name of new Set(['/usr/bin', '/bin'].flatMap((place) => readdirSync(place)))) {
    const path = findOnPath(name)
    if (path && !FROM_HOMEBREW.includes(name)) symlinkSync(path, join(system, name))
  }
  replace('node', `exec '${process.execPath}' "${ON_APPLE_SILICON}" "$@"`)
  const nativePart = join(CHECKOUT, 'node_modules', NATIVE_PARTS, RUNTIME, 'better_sqlite3.node')
  // The copy keeps links as links, or it would follow them into the checkout's packages.
  // Subcommands other than these two do nothing and succeed.
  replace(
    'npm',
    `case "$1" in
       ci) cp -RP '${downloads}' node_modules ;;
       rebuild) cd "node_modules/$2" && mkdir -p build/Release && cp '${nativePart}' build/Release/ ;;
     esac`,
  )
  // Written with || so that a call without --build, such as the one that configures, ends with
  // success and makes nothing.
  const cmake = `[ "$1" != --build ] || { mkdir -p "$2/bin" && cp '${whisperCppBin()}' "$2/bin/whisper-cli"; }`
  const bottles = [
    whisperCppBin(),
    findOnPath('espeak-ng'),
    makeCommand(join(folder, 'cellar'), 'cmake', cmake),
  ].map((path) => `'${path}'`)
  // Whatever is asked for, --prefix names the ffmpeg folder, and any other call links all the
  // tools at once. Since ln -sf replaces links, it can be called repeatedly.
  replace(
    'brew',
    `place='${homebrew}/opt/ffmpeg-full'
     [ "$1" != --prefix ] || { echo "$place"; exit; }
     mkdir -p '${homebrew}/bin' "$place/bin"
     ln -sf ${bottles.join(' ')} '${homebrew}/bin' && ln -sf '${ffmpegBin()}' "$place/bin/ffmpeg"`,
  )

  // Arguments are read by place: the second is the file to write, the fourth the text to speak.
  replace('say', `espeak-ng --stdout "$4" | '${ffmpegBin()}' -v error -i - -ar 16000 -ac 1 "$2"`)
  const classifier = join(CHECKOUT, 'dist/tools/soundclassify/main.js')
  // Nothing is compiled. By the source in the fourth argument it picks a program, and writes a
  // small script that starts it to the path in the sixth. The classifier comes from the checkout's
  // dist, which has to be built beforehand.
  replace(
    'swiftc',
    `case "$4" in
       */soundclassify/main.swift) program='${process.execPath} ${classifier}' ;;
       */speechtranscribe/main.swift) program='${pathOf('speechtranscribe')}' ;;
     esac
     printf '#!/bin/sh\\nexec %s "$@"\\n' "$program" > "$6" && chmod +x "$6"`,
  )
  answer('speechtranscribe', JSON.stringify([{ from: 0, to: 4, text: HEARD }]))

  const env = { ...process.env }
  // What the tests set for all, and a user doesn't.
  for (const name of ['SOUNDCLASSIFY_PATH', 'SPEECHTRANSCRIBE_PATH', 'PELLUCRANE_PRODUCTION'])
    delete env[name]
  // Homebrew's folder isn't on PATH, only in HOMEBREW_PREFIX. What a command writes to its home is
  // removed with the folder.
  Object.assign(env, {
    PATH: [join(state, 'bin'), dirname(pathOf('osascript')), system].join(delimiter),
    HOME: folder,
    HOMEBREW_PREFIX: homebrew,
    PELLUCRANE_PLATFORM: 'darwin',
    TERM_PROGRAM: 'Apple_Terminal',
  })

  /** As a terminal does, in the clone. */
  function run(command: string) {
    // Detached, the shell leads a process group of its own, which lets stop reach what it has
    // started too.
    const child = spawn('sh', ['-c', command], {
      cwd: clone,
      env,
      stdio: ['ignore', 'pipe', 'pipe'],
      detached: true,
    })
    let said = ''
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', (text) => (said += text))
    }
    // Unlike exit, close waits for both streams to end, so said is complete by then. The code is
    // null after a signal.
    const ended = once(child, 'close').then(([code]) => code)
    const stop = async () => {
      try {
        // The minus sign addresses the whole group. It throws when nobody is left in it.
        if (child.pid) process.kill(-child.pid, 'SIGTERM')
      } catch {
        // It has ended by itself.
      }
      await ended
    }
    onTestFinished(stop)
    return { said: () => said, ended, stop }
  }
  const { scripts } = readJsonFile(join(clone, 'package.json')) as { scripts: Record<string, string> }
  // The script's text goes straight to the shell, without what npm itself would add. An unknown
  // name fails with code 1.
  return { state, run, npmRun: (name: string) => run(scripts[name] ?? 'exit 1') }
}
