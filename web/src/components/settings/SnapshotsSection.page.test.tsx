import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { SnapshotSummary } from '#shared/snapshots.ts'
import { SETTINGS_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { openWindow } from '../../testing/openWindow.tsx'
import { requestSettingsTab } from './settingsTabs.ts'

const button = (name: string) => page.getByRole('button', { name, exact: true })
const panel = page.getByRole('tabpanel', { name: 'Backups' })

const NEWER = {
  id: 'newer',
  createdAt: 'once',
  reason: 'daily',
  bytes: 500,
  restorable: false,
} as SnapshotSummary
const TUESDAY = {
  id: 'tuesday',
  createdAt: '2026-03-03T12:00:00.000Z',
  reason: 'manual',
  bytes: 1_572_864,
  restorable: true,
} as SnapshotSummary

async function openBackups(snapshots: SnapshotSummary[], folder = '/home/snapshots') {
  const { server } = await openWindow()
  const keep = (list: SnapshotSummary[], place = folder) => {
    server.replies['GET snapshots'] = { folder: place, defaultFolder: '/home/snapshots', snapshots: list }
  }
  keep(snapshots)
  requestSettingsTab('backups')
  sayOnWindow(SETTINGS_EVENT)
  await expect.element(panel).toHaveTextContent(`Kept in ${folder}`)
  return { server, keep }
}

test('a snapshot is saved, and one is deleted once the user has said so', async () => {
  const { server, keep } = await openBackups([])
  await expect.element(panel).toHaveTextContent('No snapshots yet.')
  server.replies['POST snapshots'] = { snapshot: TUESDAY }
  const saved = server.holdNext('snapshots')
  await userEvent.click(button('Save snapshot'))
  await expect.element(button('Saving…')).toBeDisabled()
  keep([NEWER, TUESDAY])
  saved()
  await expect.element(panel).toHaveTextContent('Snapshot saved.')
  await expect.element(panel).toHaveTextContent('Saved by you · 1.5 MB')
  await expect.element(panel).toHaveTextContent('onceDaily · 1 KB · from a newer version of the app')
  await expect.element(button('Restore…').first()).toBeDisabled()

  await userEvent.click(button('Delete…').first())
  await expect
    .element(page.getByRole('alertdialog', { name: 'Delete this backup?' }))
    .toHaveTextContent('Daily, once. It can’t be recovered.')
  keep([TUESDAY])
  await userEvent.click(button('Delete'))
  await expect.element(page.getByText('from a newer version')).not.toBeInTheDocument()
  expect(server.edits).toEqual([
    ['snapshots', null],
    ['snapshots/newer', null],
  ])
})

test('a restore that is refused says why, and the window stays as it is', async () => {
  const { server } = await openBackups([TUESDAY])
  server.refuseNext('snapshots/tuesday/restore')
  await userEvent.click(button('Restore…'))
  await userEvent.click(button('Restore'))
  await expect.element(panel.getByRole('alert')).toHaveTextContent('No')
  await expect.element(button('Restore…')).toBeEnabled()
})

test('snapshots go back to the folder of the app', async () => {
  const { server, keep } = await openBackups([], '/Volumes/Backup')
  keep([], '/home/snapshots')
  await userEvent.click(button('Use default folder'))
  await expect.element(panel).toHaveTextContent('Kept in /home/snapshots')
  expect(server.edits).toEqual([['settings', { snapshotFolderPath: null }]])
  await expect.element(button('Use default folder')).not.toBeInTheDocument()
})
