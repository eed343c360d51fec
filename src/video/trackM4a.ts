import { constants } from 'node:fs'
import { copyFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { rewrapAsM4a } from '../audio/cut.ts'
import { encodeForSaving, type OnProgress } from './videomake.ts'

/** A recording's own sound as an .m4a: the very bytes where an .m4a can hold them. */
export async function writeTrackM4a(audioPath: string, outputPath: string, onProgress: OnProgress) {
  if (extname(audioPath).toLowerCase() === '.m4a') {
    await copyFile(audioPath, outputPath, constants.COPYFILE_FICLONE)
  } else if (!(await rewrapAsM4a({ audioPath, outputPath }))) {
    await encodeForSaving({ audioPath, outputPath, onProgress })
  }
}
