import { isAbsolute, relative, sep } from 'node:path'

/** Whether a path lies below a folder. The folder itself doesn't. Both are taken as written: links are not followed. */
export function isInside(folder: string, path: string) {
  const way = relative(folder, path)
  return way !== '' && way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}
