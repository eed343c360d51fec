import {
  chmodSync,
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  realpathSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { runChild } from '../../src/runtime/runChild.ts'

/**
 * A Mac without Node runs our own tools too: the app's program is one, when it's asked to be. Only the app itself knows
 * where its resources lie, so a tool is told where to find ffmpeg.
 */
const launcher = (name: string) => `#!/bin/sh
contents=$(cd "$(dirname "$0")/../.." && pwd)
export FFMPEG_PATH="\${FFMPEG_PATH:-$contents/Resources/bin/ffmpeg}"
for program in "$contents"/MacOS/*; do
  ELECTRON_RUN_AS_NODE=1 exec "$program" "$contents/Resources/app/dist/tools/${name}/main.js" "$@"
done
`

/** The libraries that a program needs and no other Mac has. */
async function missingElsewhere(program: string) {
  const { stdout } = await runChild('otool', ['-L', program])
  const needed = stdout.toString('utf8').split('\n').slice(1)
  return needed
    .map((line) => line.trim().replace(/ \(.*/, ''))
    .filter((library) => library && !/^\/(usr\/lib|System)\//.test(library))
}

/** The title and the name on a video are written by a filter that many builds lack. The video would come without them. */
async function requireWritingFfmpeg(program: string) {
  const { stdout } = await runChild(program, ['-hide_banner', '-filters'])
  if (/^\s*\S+\s+ass\s/m.test(stdout.toString('utf8'))) return
  throw new Error(
    `${program} can't write on videos, since it has no "ass" filter.\nPut one there that was built with libass, then run this command again.`,
  )
}

async function copyProgram(source: string, target: string) {
  const program = realpathSync(source)
  const missing = await missingElsewhere(program)
  if (missing.length > 0) {
    throw new Error(
      `${source} works on this Mac only, since it needs ${missing.join(', ')}.\nPut a program there that stands by itself, then run this command again.`,
    )
  }
  copyFileSync(program, target)
  chmodSync(target, 0o755)
}

/** Fills the folder in which a packaged app looks for its tools, from the one of a checkout. */
export async function packHelperTools(root: string, folder: string) {
  mkdirSync(folder, { recursive: true })
  const bin = join(root, 'resources', 'bin')
  for (const name of readdirSync(bin)) {
    const [source, target] = [join(bin, name), join(folder, name)]
    // Set-up links what was compiled for macOS, and writes the commands that run our portable code.
    const isPortable = existsSync(join(root, 'dist', 'tools', name)) && !lstatSync(source).isSymbolicLink()
    if (isPortable) writeFileSync(target, launcher(name), { mode: 0o755 })
    else await copyProgram(source, target)
    if (name === 'ffmpeg') await requireWritingFfmpeg(source)
  }
}
