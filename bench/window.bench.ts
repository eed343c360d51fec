/*
 * Drives a real Chromium to time what a user waits for with a large library: the first recordings
 * in the window, and each letter typed into the search. A second page in the same browser does
 * comparable work with next to nothing on it, and its time is the base of the limit. Both benches
 * borrow their pages from one helper, which also closes the browser afterwards.
 */
import { chromium, type Page } from 'playwright'
import { chromiumPath } from '../shell/host/chromiumPath.ts'
import { clearRecordingStates } from '../src/database/recordingState.ts'
import { rememberSetup } from '../test/pastSetup.ts'
import { fastestInTurns } from './inTurns.ts'
import { RECORDINGS, withLargeLibrary } from './largeLibrary.ts'

const ROUNDS = 7

/** Lends two pages of one browser: the window on a large library, and one with nothing but a field. */
const withPages = <T>(work: (window: Page, empty: Page, origin: string) => Promise<T>) =>
  withLargeLibrary(async ({ ids, index, origin }) => {
    // In the Archive they aren't in the list that the window opens with.
    clearRecordingStates(index, ids)
    const browser = await chromium.launch({ executablePath: chromiumPath() })
    try {
      const context = await browser.newContext()
      await rememberSetup(context)
      // The await matters: without it the browser would be closed as soon as the work had begun.
      return await work(await context.newPage(), await browser.newPage(), origin)
    } finally {
      await browser.close()
    }
  })

const EMPTY_PAGE = 'data:text/html,<input>'

const openWindow = async (page: Page, origin: string) => {
  await page.goto(origin)
  await page.locator('[data-id]').first().waitFor()
}

async function typeWord(page: Page) {
  const field = page.locator('input').first()
  await field.fill('')
  for (const letter of 'harbour') {
    await field.press(letter)
    // requestAnimationFrame serves as the promise's executor, so this resolves in the page's next
    // frame.
    await page.evaluate('new Promise(requestAnimationFrame)')
  }
}

export default [
  {
    name: `opening the window until the first of ${RECORDINGS} recordings are drawn`,
    limitName: 'an empty page in the same browser, and a second',
    aim: 1,
    run: () =>
      withPages(async (window, empty, origin) => {
        const { ours, limit } = await fastestInTurns(ROUNDS, {
          ours: () => openWindow(window, origin),
          limit: () => empty.goto(EMPTY_PAGE),
        })
        // With an aim of 1, opening may take one second longer than the empty page: 900 ms against
        // 50 passes, as 900 / 1050 is 0.86.
        return { ours, limit: limit + 1000 }
      }),
  },
  {
    name: `a word typed into the search of ${RECORDINGS} recordings, each letter until it's drawn`,
    limitName: 'the same word in an empty page',
    aim: 2,
    run: () =>
      withPages(async (window, empty, origin) => {
        await openWindow(window, origin)
        await empty.goto(EMPTY_PAGE)
        return fastestInTurns(ROUNDS, { ours: () => typeWord(window), limit: () => typeWord(empty) })
      }),
  },
]
