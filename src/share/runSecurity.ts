import { macCommand } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'

export interface SecurityResult {
  /** Null when the tool didn't start or hung. */
  status: number | null
  stdout: string
}

/** What the tool ends with when the Keychain holds no such item. */
export const ITEM_NOT_FOUND = 44
const PATIENCE_MS = 5000

/** Runs the Mac's tool for the Keychain; never fails. */
export async function runSecurity(args: readonly string[]): Promise<SecurityResult> {
  try {
    const { code, stdout } = await runChild(macCommand('/usr/bin/security'), args, { timeoutMs: PATIENCE_MS })
    return { status: code, stdout: stdout.toString('utf8') }
  } catch {
    return { status: null, stdout: '' }
  }
}
