import { closeSync, openSync, renameSync, rmSync } from 'node:fs'
import { copyFile, mkdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { extname, join } from 'node:path'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { safeFileStem } from '../shared/fileStem.ts'

export const videoSaveDir = () => process.env.PELLUCRANE_VIDEO_DIR || join(homedir(), 'Downloads')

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
function moveToFreeName(madePath: string, folder: string, title: string) {
  const path = claimName(folder, safeFileStem(title), extname(madePath))
  try {
    renameSync(madePath, path)
    return path
  } catch (error) {
    rmSync(path)
    throw error
  }
}

/** Moves a finished file to the Downloads folder, under its title, and answers where it is now. */
export async function moveToDownloads(madePath: string, title: string) {
  const folder = videoSaveDir()
  await mkdir(folder, { recursive: true })
  try {
    return moveToFreeName(madePath, folder, title)
  } catch {
    // On another disk it must be written anew, out of sight until it's whole.
    const copyAndMove = async (hidden: string) => {
      const copy = join(hidden, `copy${extname(madePath)}`)
      await copyFile(madePath, copy)
      return moveToFreeName(copy, folder, title)
    }
    return withTempFolder('.pellucrane-', copyAndMove, folder)
  }
}
