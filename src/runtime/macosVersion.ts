import { macCommand } from './binaries.ts'
import { runChild } from './runChild.ts'

const SW_VERS_TIMEOUT_MS = 5000

/** Null on another system, or when it can't be told. */
export async function getMacosVersion() {
  try {
    const { code, stdout } = await runChild(macCommand('/usr/bin/sw_vers'), ['-productVersion'], {
      timeoutMs: SW_VERS_TIMEOUT_MS,
    })
    return (code === 0 && stdout.toString('utf8').trim()) || null
  } catch {
    return null
  }
}
