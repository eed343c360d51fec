import { expect, test } from 'vitest'
import { startTestServer } from '../../test/apiServer.ts'

test('the window is told how the start went', async () => {
  const { send } = await startTestServer({ recordings: [] })
  expect(await send('GET', '/api/startup')).toEqual({
    status: 200,
    body: expect.objectContaining({ kind: 'ok', firstUseComplete: false, showTest: false }),
  })
})
