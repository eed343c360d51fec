import { onTestFinished } from 'vitest'
import { WORKBENCH_HOME } from '../../src/filesystem/paths.ts'
import { startDesktopProcess } from '../desktopProcess.ts'
import { finishSetup, passSetup } from '../pastSetup.ts'

/**
 * The desktop app of somebody who has been through setup, in this test's own home unless told otherwise. It quits when the
 * test ends.
 */
export async function startDesktopApp({
  home = WORKBENCH_HOME,
  product = 'music',
  switches = [] as string[],
} = {}) {
  finishSetup(home)
  const { pid, page, quit } = startDesktopProcess({ home, switches, env: { PELLUCRANE_APP: product } })
  onTestFinished(async () => void (await quit()))
  const shown = await page
  await passSetup(shown)
  // A new memo takes its time: the app first waits whether more come.
  shown.setDefaultTimeout(60_000)
  return { pid, page: shown, quit }
}
