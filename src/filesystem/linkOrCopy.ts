import { constants } from 'node:fs'
import { copyFile, link } from 'node:fs/promises'
import { flushFile } from './flushFile.ts'

/** Resolves once the copy is on the disk itself. What has the name already is never written over: it may be a link. */
export async function copyToDisk(from: string, to: string) {
  await copyFile(from, to, constants.COPYFILE_FICLONE | constants.COPYFILE_EXCL)
  await flushFile(to)
}

/**
 * Puts a file that is never changed any more under a second name, which takes no space. Where that can't be, as on
 * another volume, it's copied.
 */
export async function linkOrCopy(from: string, to: string): Promise<'linked' | 'copied'> {
  try {
    await link(from, to)
    return 'linked'
  } catch {
    await copyToDisk(from, to)
    return 'copied'
  }
}
