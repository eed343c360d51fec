/*
 * Renders the profile fields in a real browser and checks that an error appearing on blur doesn't
 * push the button being pressed out of place. It compares measured positions, so the app's
 * stylesheet has to be loaded.
 */
import '../../styles/index.css'
import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { draftFromProfile } from '#shared/profile.ts'
import { profileErrors } from '../../data/profileForm.ts'
import { ProfileFields } from './ProfileFields.tsx'

/**
 * The fields are controlled, so something must hold the draft, or typed text would be lost.
 */
function Form() {
  const [draft, setDraft] = useState(draftFromProfile(null))
  return (
    <ProfileFields draft={draft} errors={profileErrors(draft, { nameRequired: false })} onChange={setDraft} />
  )
}

test('a fault that shows as a field is left moves nothing away from the pointer', async () => {
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  onTestFinished(() => {
    root.unmount()
    place.remove()
  })
  root.render(<Form />)
  await page.getByLabelText('Phone').fill('12')
  const add = page.getByRole('button', { name: 'Add a link' })
  // Measured before the click, because the click itself takes the focus from the phone field and
  // brings up the error.
  const { top } = add.element().getBoundingClientRect()
  await add.click()
  await expect.element(page.getByText("That doesn't look like a phone number.")).toBeVisible()
  // The focus on the new field shows that the press really reached the button.
  await expect.element(page.getByLabelText('Link 1', { exact: true })).toHaveFocus()
  expect(add.element().getBoundingClientRect().top).toBe(top)
})
