/*
 * Checks modules that keep state and talk through window events. Each test imports its module
 * itself, after the reset and the new window, so that it gets fresh state and no listener of an
 * earlier test hears its events.
 */
import { beforeEach, expect, test, vi } from 'vitest'

// What the page remembers between events starts anew with each test, as with a page that was just loaded.
beforeEach(() => {
  vi.resetModules()
  vi.stubGlobal('window', new EventTarget())
})

test('a new recording asked for before the notebook is there is taken once', async () => {
  const { requestNewRecording, takeNewRecordingRequest } = await import('../state/newRecordingLatch.ts')
  expect(takeNewRecordingRequest()).toBe(false)
  requestNewRecording()
  // Asked for by call and by event, it's still to be taken only once.
  window.dispatchEvent(new Event('pellucrane:new-recording'))
  expect([takeNewRecordingRequest(), takeNewRecordingRequest()]).toEqual([true, false])
})

test('the help column nudges the layout only when its width changes', async () => {
  const { nudgeWindowResize } = await import('./nudgeWindowResize.ts')
  const layOut = vi.fn()
  window.addEventListener('resize', layOut)
  // Relies on a fresh module, whose last width is 0: the first 0 and the second 340 are no change.
  for (const width of [0, 340, 340, 0, 340]) nudgeWindowResize(width)
  expect(layOut).toHaveBeenCalledTimes(3)
})

test('Settings opens on the tab asked for, else on the one last chosen, and tells which it shows', async () => {
  const tabs = await import('../data/settingsTabs.ts')
  const shown = vi.fn()
  const stop = tabs.onSettingsTabShown(shown)
  expect(tabs.shownSettingsTab()).toBe('general')
  tabs.requestSettingsTab('backups')
  // The order counts: looking at the initial tab must leave the request in place, the first take
  // gets it, and the second finds nothing.
  expect([tabs.initialSettingsTab(), tabs.takeSettingsTabRequest(), tabs.takeSettingsTabRequest()]).toEqual([
    'backups',
    'backups',
    null,
  ])
  tabs.notifySettingsTabShown('sync')
  // Telling of the same tab again must not reach the listener, hence one call.
  tabs.notifySettingsTabShown('sync')
  expect([tabs.shownSettingsTab(), shown.mock.calls.length]).toEqual(['sync', 1])
  stop()
  tabs.notifySettingsTabShown('about')
  expect(shown).toHaveBeenCalledTimes(1)

  // A tab that this version hides.
  expect([tabs.knownSettingsTab('advanced'), tabs.knownSettingsTab('sync')]).toEqual([null, 'sync'])
  expect(tabs.adjacentSettingsTab('privacy', 1)).toBe('about')
  // At either end the neighbour is the tab itself; it doesn't go round.
  expect([tabs.adjacentSettingsTab('about', 1), tabs.adjacentSettingsTab('general', -1)]).toEqual([
    'about',
    'general',
  ])
  // From a tab that isn't in the row, the step leads to the first one.
  expect(tabs.adjacentSettingsTab('advanced', 1)).toBe('general')
})

test('a request to edit help waits for a panel, the last one only', async () => {
  const help = await import('../data/helpEditMode.ts')
  const modes: boolean[] = []
  help.onHelpEditModeChange((on) => modes.push(on))
  help.requestHelpEdit('on')
  help.requestHelpEdit('toggle')
  // The later request replaces the earlier one, and taking it clears it.
  expect([help.takeHelpEditRequest(), help.takeHelpEditRequest()]).toEqual(['toggle', null])
  help.announceHelpEditMode(help.editModeAfter('toggle', false))
  // A detail that isn't a boolean must arrive as false, not as something truthy. The true before
  // it comes from toggling a mode that was off.
  window.dispatchEvent(new CustomEvent('pellucrane:help-edit-mode', { detail: 'yes' }))
  expect(modes).toEqual([true, false])

  const key = { key: 'E', metaKey: true, shiftKey: false, altKey: false, ctrlKey: false }
  expect(help.isHelpEditShortcut(key)).toBe(true)
  // Each case changes one part of the shortcut that was just accepted, so a failure points to that
  // part.
  for (const other of [
    { shiftKey: true },
    { altKey: true },
    { ctrlKey: true },
    { metaKey: false },
    { key: 'r' },
  ]) {
    expect(help.isHelpEditShortcut({ ...key, ...other })).toBe(false)
  }
})
