/*
 * Prints what installing, removing and asking after the watcher's LaunchAgent came to. The work is
 * done by the functions of launchAgent.ts, and these commands put their results into lines of
 * text. None of them sets an exit status, so an agent that isn't loaded shows in the text alone.
 */
import {
  agentProgram,
  getLaunchAgentStatus,
  installLaunchAgent,
  LAUNCH_AGENT_LABEL,
  uninstallLaunchAgent,
} from '../watch/launchAgent.ts'

const yesOrNo = (fact: boolean) => (fact ? 'yes' : 'no')

export async function runWatchInstallCommand() {
  const { plistPath } = installLaunchAgent()
  console.log(`Installed LaunchAgent at ${plistPath}`)
  // Asked after installing, since a written plist doesn't prove that the agent was loaded. The
  // details are printed only if it wasn't.
  const { loaded, detail } = getLaunchAgentStatus()
  console.log(`Loaded: ${yesOrNo(loaded)}`)
  if (!loaded) console.log(detail)
  // To macOS the watcher is another program than the app, which may have this access already.
  console.log(
    `Allow this program in System Settings → Privacy & Security → Full Disk Access: ${agentProgram()}`,
  )
}

export async function runWatchUninstallCommand() {
  const { removed } = uninstallLaunchAgent()
  console.log(removed ? 'LaunchAgent removed.' : 'LaunchAgent plist still present.')
}

export async function runWatchStatusCommand() {
  const { plistPath, installed, loaded, detail } = getLaunchAgentStatus()
  console.log(`Label: ${LAUNCH_AGENT_LABEL}`)
  console.log(`Plist: ${plistPath}`)
  console.log(`Installed: ${yesOrNo(installed)}`)
  console.log(`Loaded: ${yesOrNo(loaded)}`)
  // Trimmed because the text may end in a line break of its own, and left out with its divider
  // when empty.
  if (detail) console.log(`---\n${detail.trim()}`)
}
