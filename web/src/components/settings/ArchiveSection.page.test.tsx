/*
 * Drives the Archive tab in a real browser, through a whole window with a test server behind it.
 * The tests cover restoring single and several takes, undo, the Space key, and the one audio
 * element that the rows share. `openArchive` sets up one take in the library and three archived
 * ones, whose dates fix the order of the list.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { recordingAudioUrl } from '../../data/api/library.ts'
import { SETTINGS_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { requestSettingsTab } from '../../state/settingsTabs.ts'
import { openWindow } from '../../testing/openWindow.tsx'
import { wireRecording } from '../../testing/recordings.ts'
import { toneUrl } from '../../testing/tone.ts'

// With `spy` the module keeps its real functions, and single ones such as `recordingAudioUrl` can
// be given another answer.
vi.mock('../../data/api/library.ts', { spy: true })

const button = (name: string) => page.getByRole('button', { name, exact: true })
const panel = page.getByRole('tabpanel', { name: 'Archive' })

/** No line has room for it, and nowhere can it be broken. */
const ELSEWHERE = `Else${'where'.repeat(40)}`

/**
 * The day goes behind a fixed zero, so it must have one digit. A higher day stands further up in
 * the list.
 */
const archived = (id: string, day: number, audioAvailable = true) =>
  wireRecording({
    id,
    originalTitle: id,
    deleted: true,
    recordedAt: `2026-03-0${day}T12:00:00.000Z`,
    audioAvailable,
  })

async function openArchive() {
  vi.mocked(recordingAudioUrl).mockReturnValue(toneUrl(5))
  // A isn't archived and must not be counted, so three rows are expected. The long title also has
  // no audio, which the playback test needs.
  const { server } = await openWindow({}, [
    wireRecording({ id: 'A' }),
    archived('River', 1),
    archived('Harbour', 3),
    archived(ELSEWHERE, 2, false),
  ])
  requestSettingsTab('archive')
  sayOnWindow(SETTINGS_EVENT)
  await expect.element(panel).toBeVisible()
  return server
}

test('what was archived is put back one by one or several at once', async () => {
  const server = await openArchive()
  const titles = () =>
    panel
      .getByRole('listitem')
      .elements()
      .map((row) => row.querySelector('p')?.textContent)
  expect(titles()).toEqual(['Harbour', ELSEWHERE, 'River'])
  // The full ratio proves that the unbreakable title is cut short and doesn't push the button out
  // of view.
  await expect.element(button(`Restore ${ELSEWHERE}`)).toBeInViewport({ ratio: 1 })
  await userEvent.click(page.getByRole('checkbox', { name: 'Select River' }))
  await userEvent.click(page.getByRole('checkbox', { name: 'Select Harbour' }))
  await expect.element(panel).toHaveTextContent('2 of 3 selected')
  // After the first press River moves up under the pointer, and the second press must not restore
  // it too. "2 archived" instead of "2 of 2 selected" also shows that restoring cleared the ticks.
  await userEvent.dblClick(button(`Restore ${ELSEWHERE}`))
  await expect.element(panel).toHaveTextContent('2 archived')

  await userEvent.click(page.getByRole('checkbox', { name: 'Select all archived takes' }))
  await userEvent.click(button('Restore 2 takes'))
  await expect.element(panel).toHaveTextContent('Archive is empty.')
  // The panel is drawn from the window's own state, so the server's copy is checked separately and
  // given time.
  await expect.poll(() => server.recordings.every(({ deleted }) => !deleted)).toBe(true)
})

test('Command-Z takes back here too, and Space pauses what plays, wherever the focus is', async () => {
  await openArchive()
  await userEvent.click(button('Restore River'))
  await expect.element(panel).toHaveTextContent('2 archived')
  await userEvent.keyboard('{Meta>}z{/Meta}')
  await expect.element(panel).toHaveTextContent('3 archived')
  await expect.element(page.getByText('Undid Restore')).toBeVisible()

  await userEvent.click(button('Play River'))
  await expect.element(button('Pause River')).toBeVisible()
  await userEvent.keyboard(' ')
  await expect.element(button('Play River')).toBeVisible()
  await userEvent.keyboard(' ')
  await expect.element(button('Pause River')).toBeVisible()
  // A click on plain text takes the focus off the play button, so Space has to work without it.
  await userEvent.click(panel.getByText('3 archived'))
  await userEvent.keyboard(' ')
  await expect.element(button('Play River')).toBeVisible()
})

test('one take is heard at a time, until it is put back or the tab is left', async () => {
  await openArchive()
  // Found once and used throughout, since all rows play through this same element.
  const audio = panel.element().querySelector('audio')
  const isQuiet = () => expect.poll(() => audio?.paused).toBe(true)
  await expect.element(button(`Play ${ELSEWHERE}`)).toBeDisabled()
  await userEvent.click(button('Play River'))
  await userEvent.click(button('Play Harbour'))
  await expect.element(button('Pause Harbour')).toBeVisible()
  await expect.element(button('Play River')).toBeVisible()
  // The pause belonging to River must not stop Harbour or reset its button.
  expect(audio?.paused).toBe(false)
  await userEvent.click(page.getByRole('tab', { name: 'General' }))
  await isQuiet()
  await userEvent.click(page.getByRole('tab', { name: 'Archive' }))
  await userEvent.click(button('Play Harbour'))
  await expect.element(button('Pause Harbour')).toBeVisible()
  await userEvent.click(button('Restore Harbour'))
  await isQuiet()

  // First a refusal by the browser, then audio that can't be decoded. Either way the button has to
  // go back to Play.
  vi.spyOn(audio as HTMLAudioElement, 'play').mockRejectedValueOnce(new DOMException('', 'NotAllowedError'))
  await userEvent.click(button('Play River'))
  await expect.element(button('Play River')).toBeVisible()
  vi.mocked(recordingAudioUrl).mockReturnValue('data:audio/wav,broken')
  await userEvent.click(button('Play River'))
  await expect.element(button('Play River')).toBeVisible()
})
