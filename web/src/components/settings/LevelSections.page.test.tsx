/*
 * Types a level into the trim field in a real browser and checks both what the form is told and
 * what the field shows. A small wrapper holds the form, since the section has no copy of its own.
 */
import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { TrimSection } from './LevelSections.tsx'
import type { SettingsForm } from './settingsForm.ts'

/**
 * Keeps the form as the settings page would, and reports each change to the test before storing
 * it.
 */
function Trim({ onChange }: { onChange: (dbfs?: number) => void }) {
  const [form, setForm] = useState({ trimThresholdDbfs: -40 } as SettingsForm)
  const change = (news: Partial<SettingsForm>) => {
    onChange(news.trimThresholdDbfs)
    setForm({ ...form, ...news })
  }
  return <TrimSection form={form} change={change} />
}

test('a level can be typed from its sign on, and is kept with one decimal', async () => {
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  onTestFinished(() => {
    root.unmount()
    place.remove()
  })
  const changed = vi.fn()
  root.render(<Trim onChange={changed} />)

  const field = page.getByRole('spinbutton')
  await userEvent.tripleClick(field)
  await userEvent.keyboard('-20.14')
  await expect.element(field).toHaveValue(-20.14)
  // A lone "-" and "-20." bring no call, as they aren't complete numbers. "-2", "-20" and "-20.1"
  // bring one each, and "-20.14" is rounded to -20.1 again.
  expect(changed.mock.calls.flat()).toEqual([-2, -20, -20.1, -20.1])
  await userEvent.keyboard('{Tab}')
  await expect.element(field).toHaveValue(-20.1)
})
