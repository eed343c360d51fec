import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { currentProduct } from '../app/product.ts'
import { WORKBENCH_LOGS_DIR } from '../filesystem/paths.ts'
import { repoRoot } from '../filesystem/repoRoot.ts'
import { findOnPath, macCommand } from '../runtime/binaries.ts'
import { propertyListXml } from './propertyList.ts'

/** Each product has an agent of its own, so both can be installed. */
export const LAUNCH_AGENT_LABEL = currentProduct().launchAgentLabel
export const REPO_ROOT = repoRoot(import.meta.url)

/** launchd writes there what the agent says. */
export const AGENT_LOGS = {
  out: join(WORKBENCH_LOGS_DIR, 'watcher.out.log'),
  err: join(WORKBENCH_LOGS_DIR, 'watcher.err.log'),
}

/** An agent starts without the user's own PATH, which mostly leads to Homebrew. */
const TOOL_FOLDERS = ['/opt/homebrew/bin', '/usr/local/bin', '/usr/bin', '/bin']
/** In seconds. launchd waits this long before it starts an agent again that has just ended. */
const THROTTLE_INTERVAL = 30
const DETAIL_CHARS = 400
/** launchd kills a process that hasn't ended by itself long before. */
const BOOT_OUT_MS = 30_000

const launchAgentsDir = () => join(homedir(), 'Library', 'LaunchAgents')
export const plistPath = () => join(launchAgentsDir(), `${LAUNCH_AGENT_LABEL}.plist`)
export const resolveCliEntry = () => join(REPO_ROOT, 'dist', 'src', 'cli', 'main.js')

const domain = () => `gui/${process.getuid?.() ?? 0}`
const service = () => `${domain()}/${LAUNCH_AGENT_LABEL}`

const launchctl = (...args: string[]) => {
  const { status, stdout, stderr } = spawnSync(macCommand('/bin/launchctl'), args, { encoding: 'utf8' })
  // Both are null when it couldn't be run.
  return { ok: status === 0, stdout: stdout ?? '', stderr: stderr ?? '' }
}

export interface LaunchAgentStatus {
  installed: boolean
  plistPath: string
  /** Whether launchd knows it, which doesn't depend on the file: that may come later or be gone. */
  loaded: boolean
  /** What `launchctl` had to say. */
  detail: string
}

export function getLaunchAgentStatus(): LaunchAgentStatus {
  const path = plistPath()
  const { ok, stdout, stderr } = launchctl('print', service())
  const detail = ok ? stdout : stderr || stdout || 'not loaded'
  return { installed: existsSync(path), plistPath: path, loaded: ok, detail: detail.slice(0, DETAIL_CHARS) }
}

/**
 * The program that runs the watcher. Homebrew removes the file of the old `node` with each update, but the one on PATH leads
 * to the new one.
 */
export function agentProgram() {
  const node = findOnPath('node')
  const isThisOne = node && realpathSync(node) === realpathSync(process.execPath)
  return isThisOne ? resolve(node) : process.execPath
}

export function buildPlistXml({
  executable = agentProgram(),
  cliEntry = resolveCliEntry(),
  workingDirectory = REPO_ROOT,
} = {}) {
  const { PATH, PELLUCRANE_APP, PELLUCRANE_HOME } = process.env
  return propertyListXml({
    Label: LAUNCH_AGENT_LABEL,
    ProgramArguments: [executable, cliEntry, 'watch:run'],
    WorkingDirectory: workingDirectory,
    RunAtLoad: true,
    KeepAlive: true,
    ThrottleInterval: THROTTLE_INTERVAL,
    EnvironmentVariables: {
      PATH: [...TOOL_FOLDERS, PATH].filter(Boolean).join(':'),
      // Without it the agent that bears the name of one product would work for the other.
      ...(PELLUCRANE_APP && { PELLUCRANE_APP }),
      // And without this one it would work on another library than the one it was installed for.
      ...(PELLUCRANE_HOME && { PELLUCRANE_HOME: resolve(PELLUCRANE_HOME) }),
      // The app's own program would open the window.
      ...('electron' in process.versions && { ELECTRON_RUN_AS_NODE: '1' }),
    },
    StandardOutPath: AGENT_LOGS.out,
    StandardErrorPath: AGENT_LOGS.err,
  })
}

/**
 * launchd starts an agent as it was when it was loaded, even where that program is gone by now. So a known one has to be
 * forgotten first, which takes as long as its process does to end.
 */
function bootOut() {
  launchctl('bootout', service())
  const deadline = Date.now() + BOOT_OUT_MS
  while (getLaunchAgentStatus().loaded && Date.now() < deadline) {
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 100)
  }
}

/** launchd runs the watcher from now on, at each login too. One that runs already makes room for it. */
export function installLaunchAgent() {
  const cliEntry = resolveCliEntry()
  if (!existsSync(cliEntry)) {
    throw new Error(
      `CLI entry not found at ${cliEntry}. Build the command line first, then run watch:install again.`,
    )
  }
  const path = plistPath()
  mkdirSync(launchAgentsDir(), { recursive: true })
  // launchd opens the logs there and doesn't make the folder.
  mkdirSync(WORKBENCH_LOGS_DIR, { recursive: true })
  writeFileSync(path, buildPlistXml({ cliEntry }))

  if (getLaunchAgentStatus().loaded) bootOut()
  const bootstrap = launchctl('bootstrap', domain(), path)
  if (!bootstrap.ok) {
    const load = launchctl('load', '-w', path)
    if (!load.ok) {
      const detail = bootstrap.stderr + bootstrap.stdout || load.stderr || load.stdout || 'unknown error'
      throw new Error(`Failed to load LaunchAgent: ${detail}`)
    }
  }
  return { plistPath: path }
}

/** As long as launchd knows an agent, the app leaves the work to it, also when it can't do any. The next login brings it back. */
export function leaveWorkToApp() {
  if (process.env.XPC_SERVICE_NAME === LAUNCH_AGENT_LABEL) launchctl('bootout', service())
}

export function uninstallLaunchAgent() {
  const path = plistPath()
  launchctl('bootout', service())
  if (existsSync(path)) {
    launchctl('unload', '-w', path)
    try {
      rmSync(path)
    } catch {
      // The answer tells that it's still there.
    }
  }
  return { removed: !existsSync(path) }
}
