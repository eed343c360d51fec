import { fileURLToPath } from 'node:url'
import { utilityProcess } from 'electron'
import type { HelperProcess } from '../../src/runtime/forkHelper.ts'

export function forkHelper(
  module: URL,
  { name, env }: { name: string; env: NodeJS.ProcessEnv },
): HelperProcess {
  const child = utilityProcess.fork(fileURLToPath(module), [], { serviceName: name, env })
  return Object.assign(child, {
    // Its own `kill` asks gently, and a process in the middle of its work doesn't hear that.
    kill: () => child.pid !== undefined && process.kill(child.pid, 'SIGKILL'),
  })
}
