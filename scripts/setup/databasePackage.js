import { copyFileSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { CACHE, inRoot } from './places.js'
import { run, SetupProblem } from './run.js'

const PACKAGE = inRoot('node_modules', 'better-sqlite3')
const ELECTRON = inRoot('node_modules', 'electron')
/** npm builds here, for one runtime at a time, and what lies here is loaded by every one. So nothing stays. */
const BUILD = join(PACKAGE, 'build')
const JUST_BUILT = join(BUILD, 'Release', 'better_sqlite3.node')

const ADVICE = 'better-sqlite3 could not be built. Run "npm rebuild better-sqlite3" to see all it says.'

const read = (...path) => readFileSync(join(...path), 'utf8').trim()
const versionOf = (folder) => JSON.parse(read(folder, 'package.json')).version

/** Where the package looks for the build that fits who loads it. */
const placeFor = (abi) =>
  join(PACKAGE, 'lib', 'binding', `node-v${abi}-${process.platform}-${process.arch}`, 'better_sqlite3.node')

function copyTo(target, source) {
  mkdirSync(dirname(target), { recursive: true })
  const half = `${target}.${process.pid}`
  copyFileSync(source, half)
  renameSync(half, target)
}

function takeFrom(source, abi) {
  copyTo(placeFor(abi), source)
  rmSync(BUILD, { recursive: true, force: true })
}

/**
 * Its native part takes a minute to compile where no ready one can be fetched, hence the copy for the next time. None is
 * put in place before `tryIt` has opened a database with it.
 */
async function provide({ name, abi, env }, tryIt) {
  const machine = `${process.platform}-${process.arch}-node${abi}`
  const kept = join(CACHE, `better-sqlite3-${versionOf(PACKAGE)}-${machine}.node`)
  const keptOneWorks = async () => {
    try {
      await tryIt(kept)
      return true
    } catch {
      return false
    }
  }
  if (existsSync(kept) && (await keptOneWorks())) return takeFrom(kept, abi)
  console.log(`Building better-sqlite3 for ${name} (a minute, once on this machine)`)
  const rebuild = ['rebuild', 'better-sqlite3', '--ignore-scripts=false']
  await run('npm', rebuild, { cwd: inRoot(), env, advice: ADVICE })
  await tryIt(JUST_BUILT)
  copyTo(kept, JUST_BUILT)
  takeFrom(JUST_BUILT, abi)
}

/** With the native part that this process finds by itself, or with a certain one. */
function openDatabase(nativeBinding = null) {
  const Database = createRequire(inRoot('package.json'))('better-sqlite3')
  new Database(':memory:', { nativeBinding }).close()
}

function databaseOpens() {
  try {
    openDatabase()
    return true
  } catch {
    return false
  }
}

function tryInNode(file) {
  try {
    openDatabase(file)
  } catch (error) {
    throw new SetupProblem(`${error.message}\n${ADVICE}`)
  }
}

const tryInElectron = (file) =>
  run(
    process.execPath,
    [
      join(ELECTRON, 'cli.js'),
      '-e',
      "new (require('better-sqlite3'))(':memory:', { nativeBinding: process.argv[1] }).close()",
      file,
    ],
    { cwd: inRoot(), env: { ELECTRON_RUN_AS_NODE: '1' }, advice: ADVICE },
  )

export async function buildDatabasePackage() {
  const abi = process.versions.modules
  if (!databaseOpens()) await provide({ name: 'Node', abi }, tryInNode)
  else if (existsSync(JUST_BUILT)) takeFrom(JUST_BUILT, abi)
}

/** The desktop app runs in Electron, which can't load what was built for Node. It has to be there already. */
export async function buildDatabasePackageForElectron() {
  const abi = read(ELECTRON, 'abi_version')
  if (existsSync(placeFor(abi))) return
  const env = {
    npm_config_runtime: 'electron',
    npm_config_target: versionOf(ELECTRON),
    npm_config_disturl: 'https://electronjs.org/headers',
  }
  await provide({ name: 'Electron', abi, env }, tryInElectron)
}
