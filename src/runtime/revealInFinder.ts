import { isMac } from './hostPlatform.ts'
import { runChild } from './runChild.ts'

/** Shows a file in Finder. A failure does the file no harm, so nobody is told. */
export function revealInFinder(path: string) {
  if (isMac()) runChild('open', ['-R', path]).catch(() => {})
}
