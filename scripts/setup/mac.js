import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { inRoot } from './places.js'
import { SetupProblem } from './run.js'

/** Only a shell that was told so finds Homebrew on Apple silicon. What the user's own PATH finds comes first. */
export function alsoFindHomebrew() {
  const homebrew = process.env.HOMEBREW_PREFIX || '/opt/homebrew'
  process.env.PATH = [process.env.PATH, join(homebrew, 'bin')].filter(Boolean).join(delimiter)
}

/** A Node for Intel runs on Apple silicon, too, but what it installs and builds is then for Intel, and the app isn't. */
export function isForAnotherMac() {
  if (process.arch !== 'x64') return false
  try {
    // A Mac with Intel doesn't know the question.
    const answer = execFileSync('sysctl', ['-n', 'hw.optional.arm64'], { encoding: 'utf8', stdio: 'pipe' })
    return answer.trim() === '1'
  } catch {
    return false
  }
}

/** The tests look at pages in the browser that is there. Where it lies the app's own compiled code knows. */
export async function requireChrome() {
  const module = inRoot('dist', 'shell', 'host', 'chromiumPath.js')
  if (!existsSync(module)) return
  const { findChromium } = await import(pathToFileURL(module).href)
  if (findChromium()) return
  throw new SetupProblem(
    'The tests need Google Chrome. Install it, for instance by "brew install --cask google-chrome", then run this command again.',
  )
}
