import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import { onTestFinished } from 'vitest'
import { askCommand } from '../src/runtime/runChild.ts'

const START = `
  const { runnerImport } = await import('vite')
  const { module } = await runnerImport(process.argv[1])
  console.log((await module.startControlPlane()).origin)
`
const SERVER = fileURLToPath(new URL('../control-plane/src/server.ts', import.meta.url))

/** A control plane that shares nothing with the test but the store, and can be killed. */
export async function startControlPlaneProcess(settings: NodeJS.ProcessEnv) {
  const child = spawn(process.execPath, ['--input-type=module', '--eval', START, SERVER], {
    env: { ...process.env, ...settings },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const ended = once(child, 'exit')
  const kill = async () => {
    child.kill('SIGKILL')
    await ended
  }
  onTestFinished(kill)
  for await (const line of createInterface(child.stdout)) {
    if (!line.startsWith('http')) continue
    // What it logs from now on must go somewhere, or it would wait for a reader.
    child.stdout.resume()
    return {
      origin: line,
      kill,
      /** In megabytes. */
      memory: () =>
        Number(askCommand('ps', ['-o', 'rss=', '-p', String(child.pid)], { timeoutMs: 5000 })) / 1024,
    }
  }
  throw new Error('The control plane ended before it listened')
}
