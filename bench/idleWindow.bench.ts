import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { setTimeout } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { clearRecordingStates } from '../src/database/recordingState.ts'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { startDesktopProcess } from '../test/desktopProcess.ts'
import { passSetup } from '../test/pastSetup.ts'
import { RECORDINGS, withFilledHome } from './largeLibrary.ts'

const EMPTY_SHELL = fileURLToPath(new URL('./emptyShell.js', import.meta.url))
/** Whatever is in the page, a browser is busy with itself for this long after its start. */
const SETTLED_AFTER_MS = 60_000
/** Three times what the window takes to ask for its library again. */
const COUNTED_SECONDS = 60

/** What has just ended has nothing to say. */
function orNothing<Told extends string | string[]>(tell: () => Told, nothing: Told) {
  try {
    return tell()
  } catch {
    return nothing
  }
}

const read = (path: string) => orNothing(() => readFileSync(path, 'utf8'), '')

/** How often each thread of the process and its children has woken up so far. */
function wakeUpsOf(pid: number | undefined, known = new Map<string, number>()) {
  for (const thread of orNothing(() => readdirSync(`/proc/${pid}/task`), [])) {
    const folder = `/proc/${pid}/task/${thread}`
    const [, times] = /^voluntary_ctxt_switches:\s*(\d+)/m.exec(read(`${folder}/status`)) ?? []
    known.set(folder, Number(times ?? 0))
    for (const child of read(`${folder}/children`).split(' ').filter(Boolean)) wakeUpsOf(Number(child), known)
  }
  return known
}

/** Starts the app and answers how often it wakes up in a second once nobody does anything there. */
async function idleWakeUps(drawn: string, options: Parameters<typeof startDesktopProcess>[0]) {
  const { pid, page: opened, quit } = startDesktopProcess(options)
  try {
    const page = await opened
    await page.locator(drawn).first().waitFor()
    // To be watched keeps a page awake.
    await page.context().browser()?.close()
    await setTimeout(SETTLED_AFTER_MS)
    const before = wakeUpsOf(pid)
    await setTimeout(COUNTED_SECONDS * 1000)
    let times = 0
    for (const [thread, now] of wakeUpsOf(pid)) times += now - (before.get(thread) ?? 0)
    return times / COUNTED_SECONDS
  } finally {
    await quit()
  }
}

const bench = {
  name: `an idle window on ${RECORDINGS} recordings`,
  limitName: 'an empty page in the same shell',
  aim: 4,
  unit: 'wake-ups a second',
  run: () =>
    withFilledHome(async ({ ids, index, home, store }) => {
      // In the Archive they aren't in the list that the window opens with.
      clearRecordingStates(index, ids)
      const env = { PELLUCRANE_SYNCED_STORE_DIR: store }
      const { page, quit } = startDesktopProcess({ home, env })
      await passSetup(await page)
      await quit()
      // Side by side, so that whatever else the machine does meets both.
      const [ours, limit] = await Promise.all([
        idleWakeUps('[data-id]', { home, env }),
        withTempFolder('bench-empty-', (empty) => idleWakeUps('input', { home: empty, main: EMPTY_SHELL })),
      ])
      return { ours, limit }
    }),
}

/** Without `/proc` only the administrator may count wake-ups. */
export default existsSync('/proc/self/task') ? [bench] : []
