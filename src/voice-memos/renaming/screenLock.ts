import { isMac } from '../../runtime/hostPlatform.ts'
import { spawnAsync } from './voiceMemosApp.ts'

const LOCK_KEY = 'CGSSessionScreenIsLocked'
const LOCKED = new RegExp(`"${LOCK_KEY}"\\s*=\\s*Yes`)

/** No window can be worked in while the screen is locked. */
export async function isMacSessionLocked() {
  if (!isMac()) return false
  const { code, stdout } = await spawnAsync('ioreg', ['-n', 'IOConsoleUsers', '-r', '-k', LOCK_KEY], 4000)
  return code !== null && LOCKED.test(stdout)
}
