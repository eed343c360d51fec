import { closeSync, openSync, rmSync } from 'node:fs'
import { claim } from '../src/filesystem/claim.ts'

/** Claims one thing again and again. Answers how often somebody else was at work on it all the same. */
export function claimInTurns(path: string, times: number) {
  const atWork = `${path}.at-work`
  let met = 0
  for (let turn = 0; turn < times; ) {
    const release = claim(path)
    if (!release) continue
    turn++
    try {
      closeSync(openSync(atWork, 'wx'))
      rmSync(atWork)
    } catch {
      met++
    }
    release()
  }
  return met
}
