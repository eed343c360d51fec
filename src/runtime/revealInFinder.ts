import { isMac } from './hostPlatform.ts'
import { runChild } from './runChild.ts'

/** Shows a file where it lies. It's there all the same when that can't be done, so nobody is told. */
export function revealInFinder(path: string) {
  if (isMac()) runChild('open', ['-R', path]).catch(() => {})
}
