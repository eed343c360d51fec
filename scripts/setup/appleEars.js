import { existsSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import { CACHE, inRoot, isMac } from './places.js'

/** On a Mac, the programs through which macOS itself hears, by name. They're judged by the app's own rules, hence by its compiled code. */
export async function provideAppleEars() {
  const builder = inRoot('dist', 'scripts', 'appleEars.js')
  if (!isMac || !existsSync(builder)) return {}
  const { buildAppleEars } = await import(pathToFileURL(builder).href)
  return buildAppleEars({ tools: inRoot('tools'), cache: CACHE })
}
