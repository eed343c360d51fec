import { join } from 'node:path'
import { APP_DISPLAY_NAME, currentProduct } from '../src/app/product.ts'
import { isMac } from '../src/runtime/hostPlatform.ts'
import type { ShellHost } from './host/shellHost.ts'

/** Fixes what everything else goes by, here and in every process that this one starts: so it comes first. */
export function prepareProcess(host: ShellHost, env = process.env) {
  if (isMac()) host.setName(APP_DISPLAY_NAME)
  // Each product keeps its window's data for itself, wherever the library lies.
  if (!host.hasSwitch('user-data-dir')) {
    host.setDataFolder(join(host.applicationSupportFolder, currentProduct().homeDirName))
  }
  if (host.isPackaged) {
    env.PELLUCRANE_PRODUCTION ||= '1'
    env.PELLUCRANE_PACKAGED = '1'
  }
}
