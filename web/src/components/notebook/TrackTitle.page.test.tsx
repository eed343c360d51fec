/*
 * Checks how the title field ends: what it saves when nothing was typed, and where the focus goes
 * after it.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { openWindow } from '../../testing/openWindow.tsx'

test('a title field that’s left as it was doesn’t bring the old title back over one that came meanwhile', async () => {
  const { server, says } = await openWindow()
  const labels = 'recordings/labels'
  server.refuseNext(labels)
  await userEvent.fill(page.getByLabelText('Add tag'), 'Verse')
  server.recordings = server.recordings.map((sent) => ({ ...sent, suggestedTitle: 'River in May' }))
  // The answer is held back until the title field is open, so the new title arrives while the old
  // one stands in it.
  const answer = server.holdNext('recordings')
  await userEvent.keyboard('{Enter}')
  await userEvent.click(page.getByRole('heading').getByRole('button'))
  answer()
  await says('wasn’t saved')
  await expect.element(page.getByText('River in May').first()).toBeInTheDocument()
  await userEvent.click(page.getByText(/^Recorded /))
  await expect.element(page.getByRole('heading', { name: 'River in May' })).toBeInTheDocument()
  // The refused tag is the only edit sent; leaving the title field sent no rename.
  expect(server.edits).toEqual([[labels, expect.anything()]])
})

test('whoever clicks in a field after renaming by keys types there', async () => {
  await openWindow()
  for (const name of ['Add tag', 'Search recordings']) {
    await userEvent.click(page.getByRole('button', { name: 'All dates' }))
    await userEvent.keyboard('{Enter}')
    await expect.element(page.getByLabelText('Edit title')).toHaveFocus()
    const field = page.getByLabelText(name)
    // The title field closes on this click and mustn't give the focus back to the date button, or
    // "Sea" would go astray.
    await userEvent.click(field)
    await userEvent.keyboard('Sea')
    await expect.element(field).toHaveValue('Sea')
  }
})
