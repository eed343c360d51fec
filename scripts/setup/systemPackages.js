/*
 * Finds which commands a purpose needs that this machine lacks, and installs the packages that
 * bring them: with Homebrew on a Mac, with apt-get elsewhere. `installSystemPackages` picks the
 * table and hands the missing packages to one of the two installers. Each of them throws a
 * `SetupProblem` that names the packages when its package manager isn't there.
 */
import { isMac } from './places.js'
import { findCommand, run, SetupProblem } from './run.js'

/** Each command the project needs, with the package that brings it. */
const DEBIAN = {
  start: {
    ffmpeg: 'ffmpeg',
    'espeak-ng': 'espeak-ng',
    sqlite3: 'sqlite3',
    cmake: 'cmake',
    make: 'make',
    'g++': 'g++',
    python3: 'python3',
  },
  test: { chromium: 'chromium', Xvfb: 'xvfb' },
  package: {},
}
/** A Mac has sqlite3, and gets better-sqlite3 ready built. For its ffmpeg there is more to ask than whether it's there. */
const HOMEBREW = {
  start: { 'espeak-ng': 'espeak-ng', 'whisper-cli': 'whisper-cpp' },
  test: {},
  package: { cmake: 'cmake' },
}

export async function installSystemPackages(purpose) {
  const table = isMac ? HOMEBREW : DEBIAN
  // A purpose without a table of its own spreads `undefined`, which adds nothing. On a Mac,
  // `package` adds `cmake` to `espeak-ng` and `whisper-cli`.
  const wanted = { ...table.start, ...table[purpose] }
  // Looked up by command but installed by package: a missing `Xvfb` puts `xvfb` on the list.
  const missing = Object.keys(wanted)
    .filter((command) => !findCommand(command))
    .map((command) => wanted[command])
  if (missing.length === 0) return
  await (isMac ? installWithBrew(missing) : installWithApt(missing))
}

export async function installWithBrew(missing) {
  const names = missing.join(' ')
  if (!findCommand('brew'))
    throw new SetupProblem(
      `These are missing: ${names}\nInstall Homebrew (https://brew.sh), then run this command again.`,
    )
  console.log(`Installing with brew: ${names}`)
  await run('brew', ['install', ...missing], {
    advice: `Homebrew could not install them. Try "brew install ${names}", then run this command again.`,
  })
}

async function installWithApt(missing) {
  const names = missing.join(' ')
  if (!findCommand('apt-get'))
    throw new SetupProblem(
      `These are missing: ${names}\nThere is no apt-get here: install them your system's way, then run this command again.`,
    )
  const isRoot = process.getuid?.() === 0
  if (!isRoot && !findCommand('sudo'))
    throw new SetupProblem(
      `These are missing: ${names}\nAs root, run "apt-get install ${names}", then run this command again.`,
    )
  const byHand = `${isRoot ? '' : 'sudo '}apt-get install ${names}`
  const apt = (...args) => {
    // `env` stands behind `sudo`, which may drop the variables of its caller. For root, `env`
    // itself is the program, so `slice(1)` takes it off the arguments.
    const command = [
      'env',
      'DEBIAN_FRONTEND=noninteractive',
      'apt-get',
      '-o',
      'DPkg::Lock::Timeout=600',
      ...args,
    ]
    return run(isRoot ? 'env' : 'sudo', isRoot ? command.slice(1) : command, {
      advice: `apt-get could not install them. Check the network, or try "${byHand}", then run this command again.`,
    })
  }
  const install = () => apt('install', '-y', '--no-install-recommends', ...missing)
  console.log(`Installing with apt-get: ${names}`)
  // A new machine has no package lists yet, and old lists name versions that are gone.
  await install().catch(async () => {
    // When this fails too, the second install isn't tried.
    await apt('update')
    await install()
  })
}
