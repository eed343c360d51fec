import { copyFileSync, existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { CACHE, inRoot } from './places.js'
import { run, SetupProblem } from './run.js'

const readJson = (path) => JSON.parse(readFileSync(path, 'utf8'))

/** npm keeps its own record of what it installed: the same versions there as in the lock mean nothing to do. */
function installedAsLocked() {
  const record = inRoot('node_modules', '.package-lock.json')
  if (!existsSync(record)) return false
  const installed = readJson(record).packages
  const { '': _project, ...locked } = readJson(inRoot('package-lock.json')).packages
  return (
    Object.keys(installed).every((path) => path in locked) &&
    Object.entries(locked).every(([path, { version, optional }]) =>
      path in installed ? installed[path].version === version : optional,
    )
  )
}

export async function installNodePackages() {
  if (installedAsLocked()) return
  console.log('Installing the npm packages')
  // No package's own script runs here: some fetch programs nobody asked for. The one that matters comes next.
  await run(
    'npm',
    [
      'ci',
      '--ignore-scripts',
      '--fetch-retry-maxtimeout=10000',
      '--no-audit',
      '--no-fund',
      '--loglevel=error',
    ],
    {
      cwd: inRoot(),
      advice: 'npm could not install the packages. Check the network, then run this command again.',
    },
  )
}

function databaseOpens() {
  try {
    const Database = createRequire(inRoot('package.json'))('better-sqlite3')
    new Database(':memory:').close()
    return true
  } catch {
    return false
  }
}

/** Its native part takes a minute to compile where no ready one can be fetched, hence the copy for the next time. */
export async function buildDatabasePackage() {
  if (databaseOpens()) return
  const folder = inRoot('node_modules', 'better-sqlite3')
  const built = join(folder, 'build', 'Release', 'better_sqlite3.node')
  const { version } = readJson(join(folder, 'package.json'))
  const machine = `${process.platform}-${process.arch}-node${process.versions.modules}`
  const kept = join(CACHE, `better-sqlite3-${version}-${machine}.node`)
  if (existsSync(kept)) {
    mkdirSync(dirname(built), { recursive: true })
    copyFileSync(kept, built)
    if (databaseOpens()) return
  }
  console.log('Building better-sqlite3 (a minute, once on this machine)')
  const advice = 'better-sqlite3 could not be built. Run "npm rebuild better-sqlite3" to see all it says.'
  await run('npm', ['rebuild', 'better-sqlite3', '--ignore-scripts=false'], { cwd: inRoot(), advice })
  if (!databaseOpens()) throw new SetupProblem(advice)
  mkdirSync(CACHE, { recursive: true })
  const half = `${kept}.${process.pid}`
  copyFileSync(built, half)
  renameSync(half, kept)
}
