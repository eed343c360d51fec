import { constants, existsSync } from 'node:fs'
import { copyFile, mkdir, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { linkOrCopy } from '../filesystem/linkOrCopy.ts'

export interface SnapshotTreeCounts {
  files: number
  bytes: number
  linked: number
  copied: number
}

export const noFiles = (): SnapshotTreeCounts => ({ files: 0, bytes: 0, linked: 0, copied: 0 })

const isUnfinished = (name: string) => name.startsWith('.') || name.includes('.tmp-') || name.endsWith('.tmp')

/** What lies beside a sound may be rewritten in place; the sound itself never is. */
async function take(from: string, to: string) {
  if (!from.endsWith('.json')) return linkOrCopy(from, to)
  await copyFile(from, to, constants.COPYFILE_FICLONE)
  return 'copied'
}

/**
 * Puts a folder's finished files into another folder, where sound takes no more space, and counts them. The app may work
 * in the folder meanwhile.
 */
export async function linkTree(
  from: string,
  to: string,
  { counts = noFiles(), leaveOut = new Set<string>() } = {},
): Promise<SnapshotTreeCounts> {
  await mkdir(to, { recursive: true })
  let isComplete: boolean
  do {
    isComplete = true
    for (const entry of await readdir(from, { withFileTypes: true })) {
      const { name } = entry
      const [source, target] = [join(from, name), join(to, name)]
      if (entry.isDirectory()) await linkTree(source, target, { counts })
      if (!entry.isFile() || isUnfinished(name) || leaveOut.has(name) || existsSync(target)) continue
      try {
        const { size } = await stat(source)
        counts[await take(source, target)]++
        counts.files++
        counts.bytes += size
      } catch (error) {
        if (existsSync(source)) throw error
        // Encoded meanwhile, it's there under another name.
        isComplete = false
      }
    }
  } while (!isComplete)
  return counts
}
