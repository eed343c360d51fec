/*
 * Drives the Backups tab in a real browser page against a server whose replies the tests set. Each
 * test opens the tab through a shared helper, then changes what the next listing will say before
 * it clicks, because the section reads its list again after an action. What the user sees is
 * checked first, and in two of the tests the edits that reached the server are then compared in
 * order.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { SnapshotList, SnapshotSummary } from '#shared/snapshots.ts'
import { SETTINGS_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { requestSettingsTab } from '../../state/settingsTabs.ts'
import { openWindow } from '../../testing/openWindow.tsx'

const button = (name: string) => page.getByRole('button', { name, exact: true })
const panel = page.getByRole('tabpanel', { name: 'Backups' })

/**
 * Its date can't be parsed, and the tests expect it shown as it stands. Its 500 bytes are expected
 * to read as 1 KB, and not being restorable must disable its Restore button.
 */
const NEWER = {
  id: 'newer',
  createdAt: 'once',
  reason: 'daily',
  bytes: 500,
  restorable: false,
} as SnapshotSummary
/**
 * 1,572,864 bytes is 1.5 × 1,048,576, hence the 1.5 MB the tests look for.
 */
const TUESDAY = {
  id: 'tuesday',
  createdAt: '2026-03-03T12:00:00.000Z',
  reason: 'manual',
  bytes: 1_572_864,
  restorable: true,
} as SnapshotSummary

async function openBackups(snapshots: SnapshotSummary[]) {
  const { server } = await openWindow()
  // Sets what the next listings answer. The folder and its default are the same unless the caller
  // overrides them, so the button for going back to the default stays away.
  const keep = (list: SnapshotSummary[], elsewhere?: Partial<SnapshotList>) => {
    const folder = '/home/snapshots'
    server.replies['GET snapshots'] = { folder, defaultFolder: folder, snapshots: list, ...elsewhere }
  }
  // The reply has to be there before the tab opens, since the section fetches its list as it
  // mounts.
  keep(snapshots)
  requestSettingsTab('backups')
  sayOnWindow(SETTINGS_EVENT)
  await expect.element(panel).toHaveTextContent('Kept in /home/snapshots')
  return { server, keep }
}

test('a snapshot is saved, and one is deleted once the user has said so', async () => {
  const { server, keep } = await openBackups([])
  await expect.element(panel).toHaveTextContent('No snapshots yet.')
  server.replies['POST snapshots'] = { snapshot: TUESDAY }
  // The answer is held back so that the button can be seen in its saving state; calling the
  // returned function lets it through.
  const saved = server.holdNext('snapshots')
  await userEvent.click(button('Save snapshot'))
  await expect.element(button('Saving…')).toBeDisabled()
  // Changed while the save is still held, because the section fetches the list as soon as the save
  // has answered.
  keep([NEWER, TUESDAY])
  saved()
  await expect.element(panel).toHaveTextContent('Snapshot saved.')
  await expect.element(button('Save snapshot')).toHaveFocus()
  await expect.element(panel).toHaveTextContent('Saved by you · 1.5 MB')
  // The date and the reason are neighbouring paragraphs, so their text runs together without a
  // space.
  await expect.element(panel).toHaveTextContent('onceDaily · 1 KB · from a newer version of the app')
  await expect.element(button('Restore…').first()).toBeDisabled()

  // The first row is the newer one: it can't be restored, but it can still be deleted.
  await userEvent.click(button('Delete…').first())
  await expect
    .element(page.getByRole('alertdialog', { name: 'Delete this backup?' }))
    .toHaveTextContent('Daily, once. It can’t be recovered.')
  keep([TUESDAY])
  await userEvent.click(button('Delete'))
  await expect.element(page.getByText('from a newer version')).not.toBeInTheDocument()
  // The first of two rows went, so the remaining one moved into its place and its Delete button
  // takes the focus.
  await expect.element(button('Delete…')).toHaveFocus()
  keep([])
  // Enter presses whatever has the focus, so this works only if the focus did land on that button.
  await userEvent.keyboard('{Enter}')
  await userEvent.click(button('Delete'))
  // With no rows left, the focus falls back to the save button.
  await expect.element(button('Save snapshot')).toHaveFocus()
  expect(server.edits).toEqual([
    ['snapshots', null],
    ['snapshots/newer', null],
    ['snapshots/tuesday', null],
  ])
})

test('a restore that is refused says why, and the window stays as it is', async () => {
  const { server, keep } = await openBackups([TUESDAY])
  server.refuseNext('snapshots/tuesday/restore')
  await userEvent.click(button('Restore…'))
  await userEvent.click(button('Restore'))
  await expect.element(panel.getByRole('alert')).toHaveTextContent('No')
  await expect.element(button('Restore…')).toBeEnabled()

  // Another window has deleted it.
  keep([])
  // The delete fails, yet the list is fetched again: the row goes, and the refusal still shows
  // beside the empty list.
  server.refuseNext('snapshots/tuesday')
  await userEvent.click(button('Delete…'))
  await userEvent.click(button('Delete'))
  await expect.element(panel).toHaveTextContent('No snapshots yet.')
  await expect.element(panel.getByRole('alert')).toHaveTextContent('No')
})

test('one from a damaged library says what it can’t bring back', async () => {
  await openBackups([{ ...TUESDAY, isIndexDamaged: true }])
  await expect.element(panel).toHaveTextContent('1.5 MB · without titles, words and tags, which were damaged')
  await userEvent.click(button('Restore…'))
  await expect
    .element(page.getByRole('alertdialog', { name: 'Restore this snapshot?' }))
    .toHaveTextContent(/, without titles, words and tags\. What's there now/)
})

test('snapshots are kept where the user says, or in the app’s own folder', async () => {
  const { server, keep } = await openBackups([])
  // A null path is a dialog closed without a choice. Nothing may be saved then, which the edits at
  // the end confirm.
  server.replies['POST dialog/folder'] = { path: null }
  await userEvent.click(button('Choose folder…'))
  await expect.element(button('Choose folder…')).toBeEnabled()
  server.replies['POST dialog/folder'] = { path: '/Volumes/Backup' }
  keep([], { folder: '/Volumes/Backup', isFolderMissing: true })
  await userEvent.click(button('Choose folder…'))
  await expect.element(panel).toHaveTextContent('Kept in /Volumes/Backup')
  // Its drive was taken out at once: that's not the same as having none.
  await expect.element(panel).toHaveTextContent('This folder isn’t there.')
  keep([])
  await userEvent.click(button('Use default folder'))
  await expect.element(panel).toHaveTextContent('Kept in /home/snapshots')
  await expect.element(button('Use default folder')).not.toBeInTheDocument()
  // Both dialogs start at the same folder, since the second opens before the first choice has been
  // saved.
  const asked = [
    'dialog/folder',
    { title: 'Choose where snapshots are kept', defaultPath: '/home/snapshots' },
  ]
  // Two dialogs but one chosen path saved; the last entry is the return to the default, sent as
  // null.
  expect(server.edits).toEqual([
    asked,
    asked,
    ['settings', { snapshotFolderPath: '/Volumes/Backup' }],
    ['settings', { snapshotFolderPath: null }],
  ])
})
