import { fileURLToPath } from 'node:url'
import { app, type UtilityProcess, utilityProcess } from 'electron'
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
  const kill = () => killAtOnce(child)
  // An end in the middle of its work, as the app's own end brings it, would be told as a crash.
  app.once('quit', kill)
  child.once('exit', () => app.off('quit', kill))
  // One that runs out of memory tells so, and then ends. Unheard, that would be an error here.
  child.on('error', () => {})
  return Object.assign(child, { kill })
}
