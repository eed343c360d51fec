import { readFileSync, writeFileSync } from 'node:fs'
import { runFfmpeg } from '../src/audio/runFfmpeg.ts'

/** Writes an .m4a that holds all of a sound of 44,100 Hz and plays its first and its third second. */
export async function pieceTogether(soundPath: string, path: string) {
  // A start that's put off makes a list of two parts: nothing for a second, then the sound.
  await runFfmpeg(['-itsoffset', '1', '-i', soundPath, '-c', 'copy', path])
  const file = readFileSync(path)
  const parts = file.indexOf('elst') + 12
  if (file.readUInt32BE(parts - 4) !== 2) throw new Error(`${path} has no list of two parts`)
  // Each tells its length, then where it starts.
  file.writeInt32BE(0, parts + 4)
  file.copy(file, parts + 12, parts, parts + 4)
  file.writeInt32BE(2 * 44_100, parts + 16)
  writeFileSync(path, file)
}
