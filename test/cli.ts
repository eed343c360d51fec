import { fileURLToPath } from 'node:url'
import { runChild } from '../src/runtime/runChild.ts'

const main = fileURLToPath(new URL('../dist/src/cli/main.js', import.meta.url))

/** Runs a command of the built app, in this test's environment with these changes. */
export async function cli(args: readonly string[], changes: NodeJS.ProcessEnv = {}) {
  const env = { ...process.env, ...changes }
  const { code, stdout, stderr } = await runChild(process.execPath, [main, ...args], { env })
  return { code, out: stdout.toString(), err: stderr }
}
