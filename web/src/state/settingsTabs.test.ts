import { expect, test, vi } from 'vitest'

test('Settings opens on the tab asked for, else on the one last chosen, and tells which it shows', async () => {
  vi.stubGlobal('window', new EventTarget())
  const tabs = await import('./settingsTabs.ts')
  const shown = vi.fn()
  const stop = tabs.onSettingsTabShown(shown)
  expect(tabs.shownSettingsTab()).toBe('general')
  tabs.requestSettingsTab('backups')
  expect([tabs.initialSettingsTab(), tabs.takeSettingsTabRequest(), tabs.takeSettingsTabRequest()]).toEqual([
    'backups',
    'backups',
    null,
  ])
  tabs.notifySettingsTabShown('sync')
  tabs.notifySettingsTabShown('sync')
  expect([tabs.shownSettingsTab(), shown.mock.calls.length]).toEqual(['sync', 1])
  stop()
  tabs.notifySettingsTabShown('about')
  expect(shown).toHaveBeenCalledTimes(1)

  // A tab that this version hides.
  expect([tabs.knownSettingsTab('advanced'), tabs.knownSettingsTab('sync')]).toEqual([null, 'sync'])
  expect(tabs.adjacentSettingsTab('privacy', 1)).toBe('about')
  expect([tabs.adjacentSettingsTab('about', 1), tabs.adjacentSettingsTab('general', -1)]).toEqual([
    'about',
    'general',
  ])
  expect(tabs.adjacentSettingsTab('advanced', 1)).toBe('general')
})
