/*
 * Prepares the checkout for starting, testing or packaging the app. It first checks its arguments,
 * the version of Node and, on a Mac, the processor that Node was made for; then it runs the steps
 * under a lock. Each step is a promise chained to those it needs, so the rest run at the same
 * time. It exits with 2 for wrong use and with 1 for any other failure.
 */
import { readFileSync } from 'node:fs'
import { provideAppleEars } from './appleEars.js'
import { buildSources, buildWindow } from './build.js'
import { buildDatabasePackage, buildDatabasePackageForElectron } from './databasePackage.js'
import { fetchElectron } from './electron.js'
import { withLock } from './lock.js'
import { alsoFindHomebrew, isForAnotherMac, requireChrome } from './mac.js'
import { installNodePackages } from './nodePackages.js'
import { inRoot, isMac } from './places.js'
import { SetupProblem } from './run.js'
import { installSystemPackages } from './systemPackages.js'
import { buildWhisper, linkFfmpeg, writeLaunchers } from './tools.js'
import { provideWritingFfmpeg } from './writingFfmpeg.js'

const NODE_WANTED = JSON.parse(readFileSync(inRoot('package.json'), 'utf8')).engines.node

function nodeIsTooOld() {
  // From ">=22.12" this takes 22 and 12: 22.9 is too old, 23.0 is not.
  const [major, minor] = NODE_WANTED.match(/\d+/g).map(Number)
  const [ownMajor, ownMinor] = process.versions.node.split('.').map(Number)
  return ownMajor < major || (ownMajor === major && ownMinor < minor)
}

/** Does what is missing, side by side where one step needs nothing of the other, and tells of every failure. */
async function setUp(purpose) {
  const system = installSystemPackages(purpose)
  const node = installNodePackages()
  const both = Promise.all([system, node])
  const database = both.then(buildDatabasePackage)
  const sources = node.then(buildSources)
  const steps = [
    system.then(isMac ? provideWritingFfmpeg : linkFfmpeg),
    sources.then(provideAppleEars).then(writeLaunchers),
    node.then(buildWindow),
    database,
    both.then(() => buildWhisper(purpose)),
  ]
  if (isMac && purpose === 'test') steps.push(sources.then(requireChrome))
  // Only there is the app a desktop app of its own.
  if (isMac && purpose !== 'test') {
    const electron = node.then(fetchElectron)
    // Waits for Node's database part as well, since both are built in the same folder, which is
    // removed after each build.
    steps.push(electron, Promise.all([database, electron]).then(buildDatabasePackageForElectron))
  }
  // Waits for the steps still running after one has failed, so the lock isn't given up while they
  // change the folder.
  const results = await Promise.allSettled(steps)
  // When a shared step such as the npm install fails, those chained to it reject with the same
  // error, which the set keeps once.
  const failures = new Set(results.filter(({ status }) => status === 'rejected').map(({ reason }) => reason))
  for (const failure of failures) console.error(failure instanceof SetupProblem ? failure.message : failure)
  return failures.size === 0
}

const purpose = process.argv[3]
if (process.argv[2] !== '--for' || !['start', 'test', 'package'].includes(purpose)) {
  console.error('Use: node scripts/setup/index.js --for start|test|package')
  process.exit(2)
}
if (nodeIsTooOld()) {
  console.error(
    `This is Node ${process.versions.node}. Install Node ${NODE_WANTED}, then run this command again.`,
  )
  process.exit(1)
}
if (isMac) {
  alsoFindHomebrew()
  if (isForAnotherMac()) {
    console.error(
      `The Node at ${process.execPath} is made for Intel, and this Mac has Apple silicon. Install the one for Apple silicon ("arm64" on https://nodejs.org, or "/opt/homebrew/bin/brew install node"), open a new terminal, then run this command again.`,
    )
    process.exit(1)
  }
}
// A signal alone would end the process without its `exit` event, by which the lock is released and
// running children are stopped.
for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit(1))
if (!(await withLock(inRoot('dist', 'setup.lock'), () => setUp(purpose)))) process.exitCode = 1
