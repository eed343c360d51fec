import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { pathToFileURL } from 'node:url'
import { repoRoot } from '../src/filesystem/repoRoot.ts'

export const CHECKOUT = repoRoot(new URL('../src/api/main.ts', import.meta.url).href)
const MAIN = join(CHECKOUT, 'dist', 'src', 'api', 'main.js')

/** How a script for `runFirst` names a module of the built app. */
export const built = (path: string) => JSON.stringify(pathToFileURL(join(CHECKOUT, 'dist', path)).href)

/** Has Node run a script before the app itself. */
export const runFirst = (script: string) => `--import=data:text/javascript,${encodeURIComponent(script)}`

/** The server takes itself for one on a Mac. */
export const ON_A_MAC = runFirst(`
  import { pretendPlatform } from ${built('src/runtime/hostPlatform.js')}
  pretendPlatform('darwin')`)

interface ServerOptions {
  home: string
  /** Of Voice Memos. */
  store: string
  /** Any free one unless given. */
  port?: number
  /** For Node, before the server. */
  nodeOptions?: readonly string[]
  env?: NodeJS.ProcessEnv
}

/** Runs the built server as a process of its own, which can be killed and shares no time with who asks it. */
export async function startServerProcess({
  home,
  store,
  port = 0,
  nodeOptions = [],
  env = {},
}: ServerOptions) {
  const server = spawn(process.execPath, [...nodeOptions, MAIN], {
    env: {
      ...process.env,
      PELLUCRANE_HOME: home,
      PELLUCRANE_SYNCED_STORE_DIR: store,
      WORKBENCH_API_PORT: String(port),
      ...env,
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const ended = once(server, 'exit')
  for await (const line of createInterface(server.stdout)) {
    const [origin] = /http:\S+/.exec(line) ?? []
    if (!origin) continue
    // What it logs from now on must go somewhere, or it would wait for a reader.
    server.stdout.resume()
    const kill = async () => {
      server.kill('SIGKILL')
      await ended
    }
    return { origin, kill }
  }
  throw new Error('The server ended before it listened')
}
