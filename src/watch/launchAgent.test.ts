import { existsSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useStandIns } from '../../test/standIns.ts'
import { WORKBENCH_HOME, WORKBENCH_LOGS_DIR } from '../filesystem/paths.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import {
  buildPlistXml,
  getLaunchAgentStatus,
  installLaunchAgent,
  plistPath,
  resolveCliEntry,
  uninstallLaunchAgent,
} from './launchAgent.ts'

/** A Mac with a user of its own. */
function useNewMac() {
  const home = makeTempFolder('pellucrane-user-')
  vi.stubEnv('HOME', home)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    removeFolder(home)
  })
  return { home, ...useStandIns() }
}

/**
 * The dot stops at the end of the line, so this is the path alone. The detail is cut to 400
 * characters, so the program has to be named within them; otherwise this is undefined.
 */
const program = () => /program = (.+)/.exec(getLaunchAgentStatus().detail)?.[1]

test('the agent is installed, replaced by one that runs this program, and removed', () => {
  const mac = useNewMac()
  // This node is on PATH but its real path isn't that of the running one, so agentProgram falls
  // back to process.execPath.
  const node = mac.replace('node', 'echo another one')
  const path = join(mac.home, 'Library', 'LaunchAgents', 'com.pellucrane.watcher.plist')
  expect(getLaunchAgentStatus()).toMatchObject({
    installed: false,
    loaded: false,
    detail: expect.stringContaining('Could not find service "com.pellucrane.watcher"'),
  })
  expect(installLaunchAgent()).toEqual({ plistPath: path })
  expect(getLaunchAgentStatus()).toMatchObject({ installed: true, plistPath: path, loaded: true })
  expect(program()).toBe(process.execPath)
  // An update moves the file to which this leads, and launchd would start the old one for ever.
  rmSync(node)
  // Now both real paths agree, and agentProgram answers with the link itself instead of its
  // target.
  symlinkSync(process.execPath, node)
  installLaunchAgent()
  expect(program()).toBe(node)
  expect(existsSync(WORKBENCH_LOGS_DIR)).toBe(true)

  expect(uninstallLaunchAgent()).toEqual({ removed: true })
  expect(getLaunchAgentStatus()).toMatchObject({ installed: false, loaded: false })
  // The answer tells whether the file is gone, not whether this call deleted it, so a second
  // removal gives the same.
  expect(uninstallLaunchAgent()).toEqual({ removed: true })
})

test('the app’s own program is told to run the watcher, not the window', () => {
  // buildPlistXml looks only for the key among the versions; the number plays no part.
  vi.stubGlobal('process', { ...process, versions: { ...process.versions, electron: '42.0.0' } })
  onTestFinished(() => void vi.unstubAllGlobals())
  expect(buildPlistXml()).toContain('<key>ELECTRON_RUN_AS_NODE</key>\n    <string>1</string>')
})

test('an agent that launchd refuses is told with its reason', () => {
  useNewMac().refuse('launchctl', 'Bootstrap failed: 125: Domain does not support specified action')
  expect(installLaunchAgent).toThrow('Failed to load LaunchAgent: Bootstrap failed: 125: Domain does not')
  // The file is written before launchctl is asked, so it stays when loading fails.
  expect(existsSync(plistPath())).toBe(true)
})

test('the property list starts the watcher, whatever the paths are called', () => {
  vi.stubEnv('PATH', '/my/tools')
  onTestFinished(() => void vi.unstubAllEnvs())
  // The ampersand, quotes and angle brackets are escaped, while the apostrophe stays as it is. The
  // stubbed PATH comes after the fixed tool folders.
  expect(buildPlistXml({ executable: `/R&D/"new" <node>`, workingDirectory: "/Ann's" })).toBe(
    `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>Label</key>
  <string>com.pellucrane.watcher</string>
  <key>ProgramArguments</key>
  <array>
    <string>/R&amp;D/&quot;new&quot; &lt;node&gt;</string>
    <string>${resolveCliEntry()}</string>
    <string>watch:run</string>
  </array>
  <key>WorkingDirectory</key>
  <string>/Ann's</string>
  <key>RunAtLoad</key>
  <true/>
  <key>KeepAlive</key>
  <true/>
  <key>ThrottleInterval</key>
  <integer>30</integer>
  <key>EnvironmentVariables</key>
  <dict>
    <key>PATH</key>
    <string>/opt/homebrew/bin:/usr/local/bin:/usr/bin:/bin:/my/tools</string>
    <key>PELLUCRANE_HOME</key>
    <string>${WORKBENCH_HOME}</string>
  </dict>
  <key>StandardOutPath</key>
  <string>${WORKBENCH_LOGS_DIR}/watcher.out.log</string>
  <key>StandardErrorPath</key>
  <string>${WORKBENCH_LOGS_DIR}/watcher.err.log</string>
</dict>
</plist>
`,
  )
})
