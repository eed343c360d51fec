import { afterEach, expect, test } from 'vitest'
import { startTestServer } from '../../../test/apiServer.ts'
import { useStandIns } from '../../../test/standIns.ts'
import { pretendPlatform } from '../../runtime/hostPlatform.ts'

// Keeps the pretended 'darwin' from reaching later tests.
afterEach(() => pretendPlatform())

test('the page learns whether Notes may be read, and why not', async () => {
  const { refuse } = useStandIns()
  const { ask } = await startTestServer({ recordings: [] })
  const request = async (body: string) => {
    const reply = await ask('/api/apple-notes/access', { method: 'POST', body })
    return [reply.status, await reply.json()]
  }
  expect(await request('{"from": "wizard"}')).toEqual([
    500,
    { status: 'unsupported', error: 'Apple Notes integration is only available on macOS.' },
  ])
  pretendPlatform('darwin')
  // The broken body is no obstacle: it's read as one without `from`.
  expect(await request('{')).toEqual([200, { status: 'granted' }])
  // A missing permission gets its own status, 403, and advice for the user in place of the
  // script's text.
  refuse(
    'osascript',
    'execution error: Error: Error: Not authorized to send Apple events to Notes. (-1743)\n',
  )
  expect(await request('{"from": "wizard-recheck"}')).toEqual([
    403,
    {
      status: 'not_authorized',
      error:
        'Pellucrane needs permission to control Notes. Enable it in System Settings → Privacy & Security → Automation, then try again.',
    },
  ])
  // Another script error stays a 500 and keeps its text, without the line break at its end.
  refuse('osascript', 'Notes got an error: AppleEvent timed out. (-1712)\n')
  expect(await request('')).toEqual([
    500,
    {
      status: 'failed',
      error: 'Could not list Apple Notes folders: Notes got an error: AppleEvent timed out. (-1712)',
    },
  ])
})
