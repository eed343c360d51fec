import { chmodSync, existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished } from 'vitest'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'

const scripts = fileURLToPath(new URL('./stand-ins', import.meta.url))

/**
 * Puts the scripts of `stand-ins/` before the real commands until the test ends. Each answers as the Mac's command of
 * its name does, keeps what it knows in the folder answered here, and fails while that folder holds `<name>.refuse`.
 */
export function useStandIns() {
  const state = makeTempFolder('pellucrane-stand-ins-')
  const path = process.env.PATH ?? ''
  const ownScripts = join(state, 'bin')
  process.env.PATH = [ownScripts, scripts, path].join(delimiter)
  process.env.STAND_IN_STATE = state
  onTestFinished(() => {
    process.env.PATH = path
    delete process.env.STAND_IN_STATE
    removeFolder(state)
  })
  return {
    state,
    /** For the tools that the app starts by their full path, and for scripts that take the place of one. */
    pathOf: (name: string) => join(scripts, name),
    /** Has a script of the test's own answer in the command's place. */
    replace: (name: string, script: string) => makeCommand(ownScripts, name, script),
    /** What the command writes to its standard error before it exits with 1. */
    refuse: (name: string, words: string) => writeFileSync(join(state, `${name}.refuse`), words),
    allow: (name: string) => rmSync(join(state, `${name}.refuse`)),
    /** What the command answers, for those that only tell a fact. */
    answer: (name: string, words: string) => writeFileSync(join(state, `${name}.answer`), words),
  }
}

/** A folder of its own for one command that a single test makes up. */
export function makeCommand(folder: string, name: string, script: string) {
  mkdirSync(folder, { recursive: true })
  const path = join(folder, name)
  writeFileSync(path, `#!/bin/sh\n${script}\n`)
  chmodSync(path, 0o755)
  return path
}

/** A command that does its work only once the test lets it go on. */
export function makeHeldCommand(folder: string, name: string, script: string) {
  const [begun, released] = [join(folder, `${name}.begun`), join(folder, `${name}.released`)]
  const wait = `touch '${begun}'; until [ -e '${released}' ]; do sleep 0.1; done`
  return {
    path: makeCommand(folder, name, `${wait}\n${script}`),
    hasBegun: () => expect.poll(() => existsSync(begun)).toBe(true),
    release: () => writeFileSync(released, ''),
  }
}

/** A script for `makeCommand` that runs a tool as on a full disk: its files can be made, but take nothing in. */
export const withoutRoom = (tool: string) => `trap '' XFSZ; ulimit -f 0; exec '${tool}' "$@"`
