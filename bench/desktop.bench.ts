import { fileURLToPath } from 'node:url'
import { clearRecordingStates } from '../src/database/recordingState.ts'
import { startDesktopProcess } from '../test/desktopProcess.ts'
import { passSetup } from '../test/pastSetup.ts'
import { RECORDINGS, withFilledHome } from './largeLibrary.ts'

const ROUNDS = 5
const EMPTY_SHELL = fileURLToPath(new URL('./emptyShell.js', import.meta.url))

/** In milliseconds, from the start of the process until this is seen in its window. */
async function timeUntil(drawn: string, options: Parameters<typeof startDesktopProcess>[0]) {
  const startedAt = performance.now()
  const { page, quit } = startDesktopProcess(options)
  await (await page).locator(drawn).first().waitFor()
  const took = performance.now() - startedAt
  await quit()
  return took
}

/** Its window remembers from then on that setup is over. */
async function useOnce(options: Parameters<typeof startDesktopProcess>[0]) {
  const { page, quit } = startDesktopProcess(options)
  await passSetup(await page)
  await quit()
}

export default [
  {
    name: `starting the desktop app until the first of ${RECORDINGS} recordings are drawn`,
    limitName: 'an empty page in the same shell, and a second',
    // Most of it is the browser's own start and the list of all recordings. What would still help costs more than it brings.
    aim: 1.4,
    run: () =>
      withFilledHome(async ({ ids, index, home, store }) => {
        // In the Archive they aren't in the list that the window opens with.
        clearRecordingStates(index, ids)
        const env = { PELLUCRANE_SYNCED_STORE_DIR: store }
        await useOnce({ home, env })
        const ours: number[] = []
        const empty: number[] = []
        for (let round = 0; round < ROUNDS; round++) {
          empty.push(await timeUntil('input', { home, main: EMPTY_SHELL }))
          ours.push(await timeUntil('[data-id]', { home, env }))
        }
        return { ours: Math.min(...ours), limit: Math.min(...empty) + 1000 }
      }),
  },
]
