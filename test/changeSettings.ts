import { setTimeout } from 'node:timers/promises'
import { readSettings, writeSettings } from '../src/settings/settings.ts'

/** Changes one level again and again, and answers how often another process took the last change back. */
export async function changeSettings(key: 'speechGateDbfs' | 'trimThresholdDbfs', times: number) {
  let lost = 0
  for (let level = -1; level >= -times; level--) {
    writeSettings({ [key]: level })
    if (readSettings()[key] !== level) lost++
    // Nobody changes settings without a break, and the other process would hardly ever find them free.
    await setTimeout(4 * Math.random())
  }
  return lost
}
