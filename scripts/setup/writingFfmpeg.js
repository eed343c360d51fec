import { spawnSync } from 'node:child_process'
import { lstatSync } from 'node:fs'
import { join } from 'node:path'
import { findCommand, SetupProblem } from './run.js'
import { installWithBrew } from './systemPackages.js'
import { BIN, link } from './tools.js'

const TOOL = join(BIN, 'ffmpeg')

const ask = (command, ...args) => spawnSync(command, args, { encoding: 'utf8' }).stdout ?? ''

/** Nothing where the program is missing or doesn't start. */
const filtersOf = (program) => ask(program, '-hide_banner', '-filters')

/** The title and the name on a video are written by a filter that many builds lack, Homebrew's plain ffmpeg among them. */
const canWrite = (program) => /^\s*\S+\s+ass\s/m.test(filtersOf(program))

/** Homebrew doesn't put it on PATH, and names its place also where it isn't installed. */
const fromHomebrew = () => `${ask('brew', '--prefix', 'ffmpeg-full').trim()}/bin/ffmpeg`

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
  const find = (isFit) => [findCommand('ffmpeg'), fromHomebrew(), TOOL].find((path) => path && isFit(path))
  let problem = new SetupProblem(
    `Homebrew's ffmpeg-full can't write on videos. Try "brew reinstall ffmpeg-full", then run this command again.`,
  )
  if (!find(canWrite))
    await installWithBrew(['ffmpeg-full']).catch((error) => {
      problem = error
    })
  const best = find(canWrite) ?? find(filtersOf)
  if (!best) throw problem
  if (best !== TOOL) link('ffmpeg', best)
  if (!canWrite(best))
    console.log(`${problem.message}\nUntil then, saved videos lack their title and your name.`)
}
