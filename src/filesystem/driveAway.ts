import { lstatSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { isInside } from './inside.ts'

/**
 * Whether a path lies on a drive that isn't connected. The drive's folder may have stayed behind, empty. What is written
 * there lies on the Mac's own disk, and out of sight once the drive is back.
 */
export function isDriveAway(path: string, volumes = '/Volumes') {
  if (!isInside(volumes, path)) return false
  const [name = ''] = relative(volumes, path).split(sep)
  try {
    const drive = lstatSync(join(volumes, name))
    // The Mac's own disk is a link there.
    return drive.isDirectory() && drive.dev === lstatSync(volumes).dev
  } catch {
    // The drive of a server that is out of reach stays in its place, and answers with an error.
    return true
  }
}
