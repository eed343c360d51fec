import { fileURLToPath } from 'node:url'
import { type UtilityProcess, utilityProcess } from 'electron'
import type { HelperProcess } from '../../src/runtime/forkHelper.ts'

/** Its own `kill` asks gently, and a process in the middle of its work doesn't hear that. */
function killAtOnce(child: UtilityProcess) {
  // It has none before it runs, and none after.
  if (child.pid === undefined) return void child.once('spawn', () => killAtOnce(child))
  try {
    process.kill(child.pid, 'SIGKILL')
  } catch {
    // It has just ended by itself.
  }
}

export function forkHelper(
  module: URL,
  { name, env }: { name: string; env: NodeJS.ProcessEnv },
): HelperProcess {
  const child = utilityProcess.fork(fileURLToPath(module), [], { serviceName: name, env })
  return Object.assign(child, { kill: () => killAtOnce(child) })
}
