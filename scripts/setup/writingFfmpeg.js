import { spawnSync } from 'node:child_process'
import { existsSync, lstatSync } from 'node:fs'
import { join } from 'node:path'
import { findCommand } from './run.js'
import { installWithBrew } from './systemPackages.js'
import { BIN, link, linkFfmpeg } from './tools.js'

const TOOL = join(BIN, 'ffmpeg')

const ask = (command, ...args) => spawnSync(command, args, { encoding: 'utf8' }).stdout ?? ''

/** The title and the name on a video are written by a filter that many builds lack, Homebrew's plain ffmpeg among them. */
const canWrite = (program) => /^\s*\S+\s+ass\s/m.test(ask(program, '-hide_banner', '-filters'))

/** Homebrew doesn't put it on PATH, and names its place also where it isn't installed. */
const fromHomebrew = () => `${ask('brew', '--prefix', 'ffmpeg-full').trim()}/bin/ffmpeg`

async function findOrInstall() {
  const found = [findCommand('ffmpeg'), fromHomebrew()].find((program) => program && canWrite(program))
  if (found) return found
  await installWithBrew(['ffmpeg-full'])
  return fromHomebrew()
}

/** For a Mac: where no ffmpeg that writes on videos can be had, another one does for all the rest. */
export async function provideWritingFfmpeg() {
  if (canWrite(TOOL)) return
  // Set-up only makes links, so a file is the developer's own.
  if (lstatSync(TOOL, { throwIfNoEntry: false })?.isFile()) {
    console.log(
      `Saved videos will lack their title and your name: ${TOOL} has no "ass" filter. Remove it, and the next set-up brings another.`,
    )
    return
  }
  try {
    link('ffmpeg', await findOrInstall())
  } catch (problem) {
    if (!existsSync(TOOL) && !findCommand('ffmpeg')) throw problem
    linkFfmpeg()
    console.log(`${problem.message}\nUntil then, saved videos lack their title and your name.`)
  }
}
