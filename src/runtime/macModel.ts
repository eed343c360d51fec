import { macCommand } from './binaries.ts'
import { askCommand } from './runChild.ts'

let model: string | null | undefined

/** The Mac's model identifier, such as "Mac15,3". Asked once; a machine that doesn't know won't know later. */
export function macModel() {
  if (model === undefined) {
    model = askCommand(macCommand('/usr/sbin/sysctl'), ['-n', 'hw.model'], { timeoutMs: 1000 }) || null
  }
  return model
}
