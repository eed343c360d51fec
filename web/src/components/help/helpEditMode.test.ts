import { expect, test, vi } from 'vitest'

test('a request to edit help waits for a panel, the last one only', async () => {
  vi.stubGlobal('window', new EventTarget())
  const help = await import('./helpEditMode.ts')
  const modes: boolean[] = []
  help.onHelpEditModeChange((on) => modes.push(on))
  help.requestHelpEdit('on')
  help.requestHelpEdit('toggle')
  expect([help.takeHelpEditRequest(), help.takeHelpEditRequest()]).toEqual(['toggle', null])
  help.announceHelpEditMode(help.editModeAfter('toggle', false))
  window.dispatchEvent(new CustomEvent('pellucrane:help-edit-mode', { detail: 'yes' }))
  expect(modes).toEqual([true, false])

  const key = { key: 'E', metaKey: true, shiftKey: false, altKey: false, ctrlKey: false }
  expect(help.isHelpEditShortcut(key)).toBe(true)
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
