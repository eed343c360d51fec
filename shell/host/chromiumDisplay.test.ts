import { existsSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { openDisplay } from './chromiumDisplay.ts'

test('a display in memory is not left behind by a program that never came to it', async () => {
  for (const name of ['DISPLAY', 'WAYLAND_DISPLAY']) vi.stubEnv(name, '')
  const { env, leave } = await openDisplay()
  const socket = `/tmp/.X11-unix/X${env.DISPLAY?.slice(1)}`
  expect(existsSync(socket)).toBe(true)
  leave()
  await expect.poll(() => existsSync(socket)).toBe(false)
})
