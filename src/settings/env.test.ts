/*
 * Checks how variables from `.env` files join an environment, and what address and speech level
 * come out in the end. The loaders are given plain objects as environment, so process.env isn't
 * changed by them. The level comes from the settings file instead, and the last case shows it read
 * anew at every call.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { controlPlaneBaseUrl, loadEnvFile, loadLocalEnv, speechGateDbfs } from './env.ts'
import { writeSettings } from './settings.ts'

test('a file adds what the environment lacks, and never moves the home', () =>
  withTempFolder('pellucrane-test-', (folder) => {
    const path = join(folder, '.env')
    writeFileSync(
      path,
      [
        '# COMMENT=1',
        '  KEY = "two words"  \r',
        'MIXED=\'half"',
        'KEY=second',
        'SET=from file',
        'EMPTY=from file',
        'URL=a=b',
        'no equals sign',
        "QUOTE='",
        'PELLUCRANE_HOME=/elsewhere',
        'PELLUCRANE_APP=pro',
      ].join('\n'),
    )
    const env: NodeJS.ProcessEnv = { SET: '0', EMPTY: '' }
    loadEnvFile(path, env)
    loadEnvFile(join(folder, 'missing'), env)
    // The first KEY wins, and EMPTY stays because an empty string counts as set. Trimming drops
    // the \r; quotes go only as a matching pair, so MIXED and the lone QUOTE keep theirs. URL is
    // split at its first equals sign.
    expect(env).toEqual({ KEY: 'two words', MIXED: '\'half"', SET: '0', EMPTY: '', URL: 'a=b', QUOTE: "'" })
  }))

test('a launch as a new user gets nothing of a developer’s files', () =>
  withTempFolder('pellucrane-test-', async (folder) => {
    const path = join(folder, '.env')
    writeFileSync(path, 'KEY=1')
    const env = { PELLUCRANE_FRESH_PROFILE: '1' }
    loadLocalEnv(path, env)
    expect(env).toEqual({ PELLUCRANE_FRESH_PROFILE: '1' })
    const usual: NodeJS.ProcessEnv = { PELLUCRANE_FRESH_PROFILE: '0' }
    loadLocalEnv(path, usual)
    // Only KEY is compared, since the home's own `.env` is read into the same object.
    expect(usual.KEY).toBe('1')
  }))

test.each([
  [{ PELLUCRANE_API_BASE: 'http://127.0.0.1:9000//' }, 'http://127.0.0.1:9000/'],
  [{ PELLUCRANE_API_BASE: '/', PELLUCRANE_PRODUCTION: '0' }, 'http://127.0.0.1:8080'],
  [{ PELLUCRANE_PRODUCTION: '1' }, expect.stringMatching(/^https:\/\/.*[^/]$/)],
])('with %j the control plane is at %s', (env, address) => {
  expect(controlPlaneBaseUrl(env)).toEqual(address)
})

test('a changed level counts from the next take', () => {
  expect(speechGateDbfs()).toBe(-45)
  writeSettings({ speechGateDbfs: -52 })
  expect(speechGateDbfs()).toBe(-52)
})
