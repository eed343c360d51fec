/*
 * Runs the install script of the Electron package unless its `path.txt` is there already; a
 * failure rejects with advice on what to do.
 */
import { existsSync } from 'node:fs'
import { inRoot } from './places.js'
import { run } from './run.js'

/** npm installs only what fetches it. */
export async function fetchElectron() {
  if (existsSync(inRoot('node_modules', 'electron', 'path.txt'))) return
  console.log('Fetching Electron (100 MB, once on this machine)')
  await run(process.execPath, [inRoot('node_modules', 'electron', 'install.js')], {
    advice: 'Electron could not be fetched. Check the network, then run this command again.',
  })
}
