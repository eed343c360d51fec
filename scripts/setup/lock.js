import { closeSync, existsSync, mkdirSync, openSync, rmSync, statSync, utimesSync } from 'node:fs'
import { dirname } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

const TOUCH_EVERY_MS = 1000
const GIVEN_UP_AFTER_MS = 15_000

function take(path) {
  try {
    closeSync(openSync(path, 'wx'))
    return true
  } catch (error) {
    if (error.code !== 'EEXIST') throw error
  }
  const touched = statSync(path, { throwIfNoEntry: false })?.mtimeMs
  if (touched !== undefined && Date.now() - touched > GIVEN_UP_AFTER_MS) rmSync(path, { force: true })
  return false
}

/**
 * One at a time: two commands started at once would install over each other. The holder keeps touching the file,
 * so one that was killed holds up the next for seconds only.
 */
export async function withLock(path, work) {
  mkdirSync(dirname(path), { recursive: true })
  for (let tries = 0; !take(path); tries++) {
    if (tries === 10) console.log('Waiting for another set-up of this folder')
    await sleep(100)
  }
  const touching = setInterval(() => {
    if (existsSync(path)) utimesSync(path, new Date(), new Date())
  }, TOUCH_EVERY_MS)
  const release = () => rmSync(path, { force: true })
  process.once('exit', release)
  try {
    return await work()
  } finally {
    clearInterval(touching)
    process.off('exit', release)
    release()
  }
}
