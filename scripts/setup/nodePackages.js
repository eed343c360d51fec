import { existsSync, readFileSync } from 'node:fs'
import { inRoot } from './places.js'
import { run } from './run.js'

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
