/*
 * Drives the tag field in a whole window with a fake server, by real clicks and keys. The tests
 * cover when the list of offers opens and closes, and that half-typed text outlives whatever
 * interrupts it. For the latter each types "sum", interrupts, types "mer" and expects one tag,
 * "summer".
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { openWindow } from '../../testing/openWindow.tsx'
import { wireRecording } from '../../testing/recordings.ts'

const field = page.getByLabelText('Add tag')
const offers = page.getByRole('listbox', { name: 'Tags' })
const offer = (name: string) => offers.getByRole('option', { name, exact: true })
const removeButton = (tag: string) => page.getByRole('button', { name: `Remove tag ${tag}` })

test('the offers open when they are asked for, and go when a tag is chosen, by Escape or a press elsewhere', async () => {
  await openWindow({}, [
    wireRecording({ id: 'A', tags: ['Rain', 'Verse', 'Home'] }),
    wireRecording({ id: 'B', tags: ['Sea'] }),
  ])
  const areGone = () => expect.element(offers).not.toBeInTheDocument()

  await userEvent.click(field)
  await userEvent.click(offer('Sea'))
  await expect.element(removeButton('Sea')).toBeInTheDocument()
  // With Sea added the track has as many tags as it may, so neither the click nor the arrow opens
  // the list.
  await userEvent.click(field)
  await userEvent.keyboard('{ArrowDown}')
  await areGone()
  await userEvent.click(removeButton('Sea'))
  await expect.element(removeButton('Sea')).not.toBeInTheDocument()
  await areGone()

  // Removing Sea made room, so the same click opens the list again.
  await userEvent.click(field)
  await expect.element(offer('Chorus')).toBeInTheDocument()
  await userEvent.keyboard('{Escape}')
  await areGone()
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(offers).toBeInTheDocument()
  await userEvent.click(page.getByText(/^Recorded /))
  await areGone()
})

test('a tag that is being typed stays when a recording takes its words-only track’s place', async () => {
  const { server } = await openWindow({}, [wireRecording({ id: 'note:1' })])
  await userEvent.click(field)
  await userEvent.keyboard('sum')
  // The recording names the note it was made on, and the window's focus event makes the app fetch
  // it. The field must stay mounted through the change of id, or "sum" would be lost.
  server.recordings = [wireRecording({ id: 'rec:1', madeOn: 'note:1' })]
  window.dispatchEvent(new Event('focus'))
  await expect.poll(() => document.querySelector('[data-id="rec:1"]')).not.toBeNull()
  await userEvent.keyboard('mer{Enter}')
  await expect.element(removeButton('summer')).toBeInTheDocument()
})

test('a tag that is being typed waits while something is looked up in help', async () => {
  await openWindow()
  await userEvent.click(field)
  await userEvent.keyboard('sum{Meta>}h{/Meta}')
  await expect.element(page.getByRole('searchbox', { name: 'Search help' })).toHaveFocus()
  // The list closes while the focus is in help, though the text is kept.
  await expect.element(offers).not.toBeInTheDocument()
  await userEvent.keyboard('{Escape}mer{Enter}')
  await expect.element(removeButton('summer')).toBeInTheDocument()
})

test('a tag that is being typed waits while another app is in front', async () => {
  await openWindow()
  await userEvent.click(field)
  await userEvent.keyboard('sum')
  // The browser says it so, and the field stays the active one.
  document.activeElement?.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  await userEvent.keyboard('mer{Enter}')
  await expect.element(removeButton('summer')).toBeInTheDocument()
})

test('the arrow keys bring each offer into view', async () => {
  await openWindow()
  await userEvent.click(field)
  offers.element().parentElement?.style.setProperty('max-height', '80px')
  // From the text itself, ArrowUp goes round to the last offer, which the lowered box doesn't show
  // without scrolling.
  await userEvent.keyboard('{ArrowUp}')
  await expect.element(offer('Finish This')).toBeInViewport({ ratio: 1 })
})
