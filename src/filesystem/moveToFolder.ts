import { closeSync, openSync, renameSync, rmSync } from 'node:fs'
import { copyFile, mkdir } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { withTempFolder } from './tempFolder.ts'

/** Makes an empty file of the first name that is free, numbered as Finder numbers copies. Nobody else can have it then. */
function claimName(folder: string, stem: string, extension: string) {
  for (let number = 1; ; number++) {
    const path = join(folder, `${stem}${number > 1 ? ` ${number}` : ''}${extension}`)
    try {
      closeSync(openSync(path, 'wx'))
      return path
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
  }
}

/** Without a pause in between, so that nothing but the whole file is ever found there. */
function moveToFreeName(madePath: string, folder: string, stem: string) {
  const path = claimName(folder, stem, extname(madePath))
  try {
    renameSync(madePath, path)
    return path
  } catch (error) {
    rmSync(path)
    throw error
  }
}

/** Moves a finished file to a folder of the user's, where it takes the place of no other, and answers where it is now. */
export async function moveToFolder(madePath: string, folder: string, stem: string) {
  await mkdir(folder, { recursive: true })
  try {
    return moveToFreeName(madePath, folder, stem)
  } catch {
    // On another disk it must be written anew, out of sight until it's whole.
    const copyAndMove = async (hidden: string) => {
      const copy = join(hidden, `copy${extname(madePath)}`)
      await copyFile(madePath, copy)
      return moveToFreeName(copy, folder, stem)
    }
    return withTempFolder('.pellucrane-', copyAndMove, folder)
  }
}
