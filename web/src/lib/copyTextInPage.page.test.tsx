/*
 * Copies by a real click in a browser and pastes into a field, once in a plain element and once in
 * a modal dialog.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { copyTextInPage } from './copyTextInPage.ts'

test.each(['div', 'dialog'])('in a %s the text is really copied, and the focus stays', async (tagName) => {
  // With the clipboard refusing, only the copy command can put the text there.
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('not focused'))
  const place = document.body.appendChild(document.createElement(tagName))
  onTestFinished(() => {
    vi.restoreAllMocks()
    place.remove()
  })
  const copy = place.appendChild(document.createElement('button'))
  const field = place.appendChild(document.createElement('input'))
  // A modal dialog makes the page outside it inert, so a textarea put into the body couldn't be
  // selected.
  if (place instanceof HTMLDialogElement) place.showModal()

  const text = `Words of a ${tagName}`
  let copied: Promise<boolean> | undefined
  copy.onclick = () => {
    copied = copyTextInPage(text)
  }
  await userEvent.click(copy)
  expect(await copied).toBe(true)
  expect(document.activeElement).toBe(copy)
  await userEvent.click(field)
  await userEvent.paste()
  expect(field.value).toBe(text)
})
