import { statSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { readJsonFile } from '../filesystem/jsonFile.ts'
import { repoRoot } from '../filesystem/repoRoot.ts'
import { askCommand } from '../runtime/runChild.ts'
import { isRecord } from '../shared/isRecord.ts'

export interface BuildInfo {
  commit: string | null
  dirty: boolean
  source: 'build' | 'git' | null
  /** Which product the build was made as. */
  app: 'music' | 'pro' | null
  release: boolean
}

export const BUILD_INFO_FILE = 'build-info.json'
const GIT_TIMEOUT_MS = 2000

const appRoot = repoRoot(import.meta.url)

function fromBuild(root: string): BuildInfo | null {
  const file = readJsonFile(join(root, 'dist', BUILD_INFO_FILE))
  if (!isRecord(file) || typeof file.commit !== 'string' || file.commit === '') return null
  return {
    commit: file.commit,
    dirty: file.dirty === true,
    source: 'build',
    app: file.app === 'music' || file.app === 'pro' ? file.app : null,
    release: file.release === true,
  }
}

/** Null in a checkout. Every process asks this as it starts, hence without git, which takes longer than all the rest. */
export const builtProduct = () => fromBuild(appRoot)?.app ?? null

function fromCheckout(root: string): BuildInfo | null {
  const git = (...args: string[]) => askCommand('git', args, { cwd: root, timeoutMs: GIT_TIMEOUT_MS })
  const commit = git('rev-parse', '--short=7', 'HEAD')
  if (!commit) return null
  const changes = git('status', '--porcelain')
  if (changes === null) return null
  return { commit, dirty: changes !== '', source: 'git', app: null, release: false }
}

export const findBuildInfo = (root: string): BuildInfo =>
  fromBuild(root) ??
  fromCheckout(root) ?? { commit: null, dirty: false, source: null, app: null, release: false }

let known: BuildInfo | undefined

export function readBuildInfo() {
  known ??= findBuildInfo(appRoot)
  return known
}

const NO_VERSION = '0.0.0'

export function readPackageVersion(root = appRoot) {
  const file = readJsonFile(join(root, 'package.json'))
  return isRecord(file) && typeof file.version === 'string' ? file.version : NO_VERSION
}

let version: string | undefined

export function appVersion() {
  version ??= readPackageVersion() || NO_VERSION
  return version
}

/** When the app's own files were made, in milliseconds. A clock that says an earlier time is wrong. */
export const builtAt = () => statSync(fileURLToPath(import.meta.url)).mtimeMs
