import { homedir } from 'node:os'
import { join } from 'node:path'
import { moveToFolder } from '../filesystem/moveToFolder.ts'
import { safeFileStem } from '../shared/fileStem.ts'

export const videoSaveDir = () => process.env.PELLUCRANE_VIDEO_DIR || join(homedir(), 'Downloads')

/** Moves a finished file to the Downloads folder, under its title, and answers where it is now. */
export const moveToDownloads = (madePath: string, title: string) =>
  moveToFolder(madePath, videoSaveDir(), safeFileStem(title))
