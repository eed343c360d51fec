/*
 * Opens a display from a process that then ends without starting a window, and waits for the
 * display's socket to disappear.
 */
import { existsSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { callInOwnProcess } from '../../test/ownProcess.ts'

// A Mac has a display of its own, always.
test.skipIf(process.platform === 'darwin')(
  'a display in memory is not left behind by a program that never came to it',
  async () => {
    // Empty values count as no display, so `openDisplay` has to start one even on a desktop.
    for (const name of ['DISPLAY', 'WAYLAND_DISPLAY']) vi.stubEnv(name, '')
    const env = await callInOwnProcess(new URL('./chromiumDisplay.ts', import.meta.url), 'openDisplay')
    expect(env).toMatchObject({ DISPLAY: expect.stringMatching(/^:\d+$/) })
    const socket = `/tmp/.X11-unix/X${(env as NodeJS.ProcessEnv).DISPLAY?.slice(1)}`
    await expect.poll(() => existsSync(socket)).toBe(false)
  },
)
