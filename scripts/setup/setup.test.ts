import { spawn } from 'node:child_process'
import { cpSync, existsSync, mkdirSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { makeTempFolder, removeFolder } from '../../src/filesystem/tempFolder.ts'

const ROOT = join(import.meta.dirname, '..', '..')
let project = ''

beforeEach(() => {
  project = makeTempFolder('setup-test-')
  for (const name of ['package.json', 'package-lock.json', 'tsconfig.json', 'tsconfig.build.json'])
    cpSync(join(ROOT, name), join(project, name))
  cpSync(import.meta.dirname, join(project, 'scripts', 'setup'), { recursive: true })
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

function setUp(env: NodeJS.ProcessEnv = {}) {
  return new Promise<{ code: number | null; said: string }>((resolve) => {
    const child = spawn(process.execPath, [join(project, 'scripts', 'setup', 'index.js'), '--for', 'start'], {
      env: { ...process.env, ...env },
    })
    let said = ''
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk) => (said += chunk))
    child.on('close', (code) => resolve({ code, said }))
  })
}

const BUILT_ALL = { code: 0, said: 'Compiling the sources\nBuilding the window\n' }
const COMPILED = { code: 0, said: 'Compiling the sources\n' }
const NOTHING_TO_DO = { code: 0, said: '' }

test('compiles what changed, and drops what a removed source had left', async () => {
  expect(await setUp()).toEqual(BUILT_ALL)
  expect(await setUp()).toEqual(NOTHING_TO_DO)
  rmSync(source('dropped'))
  writeFileSync(source('added'), 'export const two = 2\n')
  expect(await setUp()).toEqual(COMPILED)
  expect(['kept', 'added', 'dropped'].map(built)).toEqual([true, true, false])
})

test('of two at once, one works and the other finds it done', async () => {
  const both = await Promise.all([setUp(), setUp()])
  expect(both.map(({ code }) => code)).toEqual([0, 0])
  expect(both.map(({ said }) => said).join('')).toMatch(/^(?!.*Compiling.*Compiling).*Compiling/s)
})

test('what a killed set-up left locked opens again', async () => {
  const lock = join(project, 'dist', 'setup.lock')
  mkdirSync(join(project, 'dist'))
  writeFileSync(lock, '')
  utimesSync(lock, 0, 0)
  expect(await setUp()).toEqual(BUILT_ALL)
  expect(existsSync(lock)).toBe(false)
})

test('a missing package manager is told in words, with the next step', async () => {
  const { code, said } = await setUp({ PATH: '' })
  expect(code).toBe(1)
  expect(said).toMatch(/These are missing: .*ffmpeg.*\n.*nstall .* then run this command again\./)
  expect(said).not.toContain('    at ')
})

test('a source that is no code fails the set-up, this time and the next', async () => {
  writeFileSync(source('kept'), 'export const = 1\n')
  for (const _ of [1, 2]) {
    const { code, said } = await setUp()
    expect(code).toBe(1)
    expect(said).toContain('src/kept.ts(1,')
  }
})
