import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { availableParallelism } from 'node:os'
import { join, resolve } from 'node:path'
import { CACHE, inRoot, isMac } from './places.js'
import { findCommand, run } from './run.js'

/** The first place where the app looks for its tools. */
export const BIN = inRoot('resources', 'bin')

function putInPlace(name, make) {
  mkdirSync(BIN, { recursive: true })
  const half = join(BIN, `.${name}.${process.pid}`)
  make(half)
  renameSync(half, join(BIN, name))
}

export const link = (name, target) => putInPlace(name, (path) => symlinkSync(target, path))

function linkUnlessThere(name, target) {
  const tool = join(BIN, name)
  if (!existsSync(tool) || realpathSync(tool) !== realpathSync(target)) link(name, target)
}

export function linkFfmpeg() {
  if (!existsSync(join(BIN, 'ffmpeg'))) link('ffmpeg', findCommand('ffmpeg'))
}

/** Homebrew's is there sooner, but it needs libraries that only Homebrew brings, so it can't be packaged. */
export async function buildWhisper(purpose) {
  const tool = join(BIN, 'whisper-cli')
  if (isMac && purpose !== 'package') {
    if (!existsSync(tool)) link('whisper-cli', findCommand('whisper-cli'))
    return
  }
  const source = inRoot('node_modules', 'nodejs-whisper')
  const { version } = JSON.parse(readFileSync(join(source, 'package.json'), 'utf8'))
  const kept = join(CACHE, `whisper-cli-${version}-${process.arch}`)
  if (!existsSync(kept)) {
    console.log('Building whisper-cli (half a minute, once on this machine)')
    await compileWhisper(join(source, 'cpp', 'whisper.cpp'), kept)
  }
  linkUnlessThere('whisper-cli', kept)
}

/** What is packaged runs on other Macs: on the oldest macOS that the app takes, and without Homebrew's OpenMP. */
function optionsForMac() {
  const { build } = JSON.parse(readFileSync(inRoot('package.json'), 'utf8'))
  return { CMAKE_OSX_DEPLOYMENT_TARGET: build.mac.minimumSystemVersion, GGML_OPENMP: 'OFF' }
}

async function compileWhisper(source, target) {
  const advice = 'whisper-cli could not be built. Mend what is said above, then run this command again.'
  mkdirSync(CACHE, { recursive: true })
  const folder = mkdtempSync(join(CACHE, 'building-whisper-'))
  try {
    const options = {
      CMAKE_BUILD_TYPE: 'Release',
      BUILD_SHARED_LIBS: 'OFF',
      WHISPER_BUILD_TESTS: 'OFF',
      WHISPER_BUILD_SERVER: 'OFF',
      GGML_CCACHE: 'OFF',
      // The home folder may be used from another machine, whose processor knows less.
      GGML_NATIVE: 'OFF',
      ...(isMac && optionsForMac()),
    }
    const flags = Object.entries(options).map(([name, value]) => `-D${name}=${value}`)
    await run('cmake', ['-S', source, '-B', folder, ...flags], { advice })
    const jobs = String(availableParallelism())
    await run('cmake', ['--build', folder, '--target', 'whisper-cli', '-j', jobs], { advice })
    renameSync(join(folder, 'bin', 'whisper-cli'), target)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

const quoted = (text) => `'${text.replaceAll("'", `'\\''`)}'`

/** Homebrew removes the file of the old `node` with each update, and the watcher of the login may run before the next set-up. */
function lastingNode() {
  const node = findCommand('node')
  return node && realpathSync(node) === realpathSync(process.execPath) ? resolve(node) : process.execPath
}

/**
 * Our own tools are started like any other program, so each gets a command that runs its compiled code, unless this Mac
 * has a program of that name which does better.
 */
export function writeLaunchers(macPrograms) {
  const folder = inRoot('tools')
  if (!existsSync(folder)) return
  const node = quoted(lastingNode())
  for (const name of readdirSync(folder)) {
    if (!existsSync(join(folder, name, 'main.ts'))) continue
    if (macPrograms[name]) {
      linkUnlessThere(name, macPrograms[name])
      continue
    }
    const main = inRoot('dist', 'tools', name, 'main.js')
    const text = `#!/bin/sh\nexec ${node} ${quoted(main)} "$@"\n`
    const tool = join(BIN, name)
    if (existsSync(tool) && readFileSync(tool, 'utf8') === text) continue
    putInPlace(name, (path) => {
      writeFileSync(path, text)
      chmodSync(path, 0o755)
    })
  }
}
