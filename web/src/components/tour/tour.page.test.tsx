/*
 * Runs the tour in a real browser page against the whole app window: its start after setup, its
 * steps by mouse and by keys, and what it does when the notebook isn't on screen. Most checks go
 * through lights, which waits for a step's text and for a ring around the right element. Whether
 * the tour is pending outlives a single test, so tests that set it see that it's false again.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { SETTINGS_EVENT, SHOW_TOUR_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { openWindow } from '../../testing/openWindow.tsx'
import { wireRecording, wireWords } from '../../testing/recordings.ts'
import { isTourPending, setTourPending } from '../firstUse/onboarding.ts'

const tour = page.getByRole('dialog', { name: 'Tips' })
const button = (name: string) => tour.getByRole('button', { name, exact: true })
const find = (selector: string) => document.querySelector<HTMLElement>(selector)

/** The card shows, and the ring lies around this part of the window. */
async function lights(step: string, selector: string) {
  await expect.element(tour).toHaveTextContent(step)
  await expect
    .poll(() => {
      // The ring has full opacity only once its step has faded in, so a press made after this
      // isn't dropped as one during the change would be. Null makes the poll try again.
      const ring = find('dialog .border-accent')
      const part = find(selector)?.getBoundingClientRect()
      if (!ring || !part || getComputedStyle(ring).opacity !== '1') return null
      const { top, left, right, bottom } = ring.getBoundingClientRect()
      const isAround = top < part.top && left < part.left && right > part.right && bottom > part.bottom
      // No more than its labels beside it.
      return isAround && bottom - part.bottom < 20
    })
    .toBe(true)
}

// Each row gives the window's size, a name for the title and the way to go on.
test.each([
  [1280, 840, 'the mouse', () => userEvent.click(button('Next'))],
  [800, 560, 'keys', () => userEvent.keyboard('{Enter}')],
])('after setup the tour plays once, at %i × %i by %s', async (width, height, _, goOn) => {
  await page.viewport(width, height)
  onTestFinished(() => page.viewport(1280, 840))
  // Must come before the window opens, since the player looks at it once the notebook is shown.
  setTourPending(true)
  await openWindow()
  await lights('Step 1 of 3', '[data-help="notebook-track/lyrics"]')
  await goOn()
  await lights('Step 2 of 3', '[data-help="notebook-track/keep-hold-and-trash"]')
  await expect.element(tour.getByText('Hold for later')).toBeVisible()
  await goOn()
  await lights('Step 3 of 3', '[data-tour="help"]')
  // Under the tour nothing hears the keys.
  await userEvent.keyboard('{Delete}{Shift>}{Tab}{/Shift}{Enter}')
  // Delete did nothing, Shift+Tab went from Done to Back, and Enter pressed that.
  await lights('Step 2 of 3', '[data-help="notebook-track/keep-hold-and-trash"]')
  await userEvent.click(button('Back'))
  await lights('Step 1 of 3', '[data-help="notebook-track/lyrics"]')
  // Works because going back to the first step moved the focus from Back, now disabled, to Next.
  await userEvent.keyboard('{Enter}')
  await lights('Step 2 of 3', '[data-help="notebook-track/keep-hold-and-trash"]')
  await userEvent.keyboard('{Enter}')
  await lights('Step 3 of 3', '[data-tour="help"]')
  await userEvent.click(button('Done'))
  await expect.element(tour).not.toBeInTheDocument()
  // The player had focused the first row before the dialog opened, so the focus returns there.
  expect(document.activeElement).toBe(find('[data-id="A"]'))
  expect(isTourPending()).toBe(false)
})

test('whoever types already gets the tour the next time', async () => {
  // Faked before the window opens, so that the player's wait of 500 ms is under the test's
  // control.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => {
    vi.useRealTimers()
    setTourPending(false)
  })
  setTourPending(true)
  await openWindow()
  const search = find('[aria-label="Search recordings"]')
  search?.focus()
  // Well past that wait: the player finds the focus in a text field and gives up without clearing
  // the pending mark.
  vi.advanceTimersByTime(5000)
  expect(document.activeElement).toBe(search)
  expect(isTourPending()).toBe(true)
})

/** The tour's second step, with Settings on screen. */
async function tourOverSettings(...recordings: Parameters<typeof wireRecording>[0][]) {
  await openWindow({}, recordings.map(wireRecording))
  sayOnWindow(SHOW_TOUR_EVENT)
  await lights('Step 1 of 3', '[data-help="notebook-track/lyrics"]')
  sayOnWindow(SETTINGS_EVENT)
  // The ring must be gone before Enter, or the first step would still be lit when the next is
  // asked for.
  await expect.poll(() => find('dialog .border-accent')).toBeNull()
  await userEvent.keyboard('{Enter}')
}

// A comes first in the list, but B is the one given a transcript, and B ends up pressed.
test('a step about a track opens one that has words', async () => {
  await tourOverSettings({ id: 'A' }, { id: 'B', transcript: wireWords('The ferry leaves at nine') })
  await lights('Step 2 of 3', '[data-help="notebook-track/keep-hold-and-trash"]')
  expect(find('[data-id="B"]')?.ariaPressed).toBe('true')
})

test('a step whose part of the window is missing shows in the middle, and Escape ends the tour', async () => {
  await tourOverSettings({ id: 'A' })
  await expect.element(tour).toHaveTextContent('Step 2 of 3')
  const card = find('dialog .shadow-panel') as HTMLElement
  await expect.poll(() => getComputedStyle(card).opacity).toBe('1')
  const { left, right } = card.getBoundingClientRect()
  // The same space on both sides: in a window 1280 wide, a card of 352 leaves 464 at each.
  expect(left).toBe(innerWidth - right)
  await userEvent.keyboard('{Escape}')
  await expect.element(tour).not.toBeInTheDocument()
})
