import { constants, type Dirent, existsSync } from 'node:fs'
import { copyFile, mkdir, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { linkOrCopy } from '../filesystem/linkOrCopy.ts'
import { atMost } from '../runtime/atMost.ts'

export interface SnapshotTreeCounts {
  files: number
  bytes: number
  linked: number
  copied: number
}

export const noFiles = (): SnapshotTreeCounts => ({ files: 0, bytes: 0, linked: 0, copied: 0 })

/** One by one, thousands would mostly wait for each other. */
const inTurn = atMost(16)

const isUnfinished = (name: string) => name.startsWith('.') || name.includes('.tmp-') || name.endsWith('.tmp')

/** What lies beside a sound may be rewritten in place; the sound itself never is. */
async function linkFile(from: string, to: string) {
  if (!from.endsWith('.json')) return linkOrCopy(from, to)
  await copyFile(from, to, constants.COPYFILE_FICLONE)
  return 'copied'
}

/** False when the file has gone since it was listed. */
async function countFile(from: string, to: string, counts: SnapshotTreeCounts) {
  if (existsSync(to)) return true
  try {
    const { size } = await stat(from)
    counts[await linkFile(from, to)]++
    counts.files++
    counts.bytes += size
    return true
  } catch (error) {
    if (existsSync(from)) throw error
    return false
  }
}

/**
 * Puts a folder's finished files into another folder, where sound takes no more space, and counts them. The app may work
 * in the folder meanwhile.
 */
export async function linkTree(
  from: string,
  to: string,
  { counts = noFiles(), leaveOut = new Set() as ReadonlySet<string> } = {},
): Promise<SnapshotTreeCounts> {
  await mkdir(to, { recursive: true })
  const take = async (entry: Dirent) => {
    const { name } = entry
    const [source, target] = [join(from, name), join(to, name)]
    if (entry.isDirectory()) return linkTree(source, target, { counts })
    if (!entry.isFile() || isUnfinished(name) || leaveOut.has(name)) return true
    return inTurn(() => countFile(source, target, counts))
  }
  const taken = await Promise.allSettled((await readdir(from, { withFileTypes: true })).map(take))
  // Told only now, when nothing is written into the other folder any more.
  const failed = taken.find((outcome) => outcome.status === 'rejected')
  if (failed) throw failed.reason
  // A take that was encoded meanwhile is there under another name.
  const isComplete = taken.every((outcome) => outcome.status === 'fulfilled' && outcome.value)
  return isComplete ? counts : linkTree(from, to, { counts, leaveOut })
}
