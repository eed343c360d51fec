/*
 * Opens ConfirmPrompt in a real browser and checks where it stands, what answers it and where the
 * focus goes afterwards. Both tests begin with openQuestion, which mounts Asking, clicks its
 * button and waits for the dialog. The click matters: it puts the focus on the button, to which a
 * cancelled question has to return it.
 */
import '../../styles/index.css'
import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ConfirmPrompt } from './ConfirmPrompt.tsx'

/**
 * With this point the question's lower edge is expected at 390, which is 10 above it, and its
 * middle at 600.
 */
const CLICKED = { x: 600, bottom: 400 }

function Asking({ onConfirm }: { onConfirm: () => void }) {
  const [asks, setAsks] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setAsks(true)}>
        Ask
      </button>
      {asks && (
        <ConfirmPrompt
          title="Restore this snapshot?"
          body="What's there now is saved first."
          confirmLabel="Restore"
          above={CLICKED}
          onCancel={() => setAsks(false)}
          onConfirm={onConfirm}
        />
      )}
    </>
  )
}

async function openQuestion() {
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  // Unmounted before the element goes, so that the dialog is closed while it's still in the page.
  onTestFinished(() => {
    root.unmount()
    place.remove()
  })
  const onConfirm = vi.fn()
  root.render(<Asking onConfirm={onConfirm} />)
  const button = await page.getByRole('button', { name: 'Ask' }).findElement()
  await userEvent.click(button)
  // Looked up anew at each call, so that polling sees the dialog come and go.
  const dialog = () => place.querySelector('dialog')
  await expect.poll(dialog).not.toBeNull()
  return { button, dialog, onConfirm }
}

test('the question stands above its point, and Return says yes', async () => {
  const { dialog, onConfirm } = await openQuestion()
  const box = dialog()?.getBoundingClientRect()
  expect(box?.bottom).toBeCloseTo(CLICKED.bottom - 10)
  expect(box && box.left + box.width / 2).toBeCloseTo(CLICKED.x)
  await userEvent.keyboard('{Enter}')
  expect(onConfirm).toHaveBeenCalledOnce()
})

test.each([
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['a press beside it', () => userEvent.click(document.documentElement, { position: { x: 5, y: 5 } })],
])('%s takes the question back, and the focus returns to where it was', async (_how, leave) => {
  const { button, dialog, onConfirm } = await openQuestion()
  await leave()
  await expect.poll(dialog).toBeNull()
  expect(onConfirm).not.toHaveBeenCalled()
  expect(document.activeElement).toBe(button)
})
