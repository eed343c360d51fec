import '../styles/index.css'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished } from 'vitest'
import type { ApiRecording } from '#shared/apiRecording.ts'
import type { StoredSettings } from '#shared/settings.ts'
import { AppRoot } from '../AppRoot.tsx'
import { rememberSetupDone } from '../components/firstUse/onboarding.ts'
import { madeUpServer } from './madeUpServer.ts'
import { wireRecording } from './recordings.ts'

const TWO = [wireRecording({ id: 'A' }), wireRecording({ id: 'B' })]

/** Shows the whole window until the test ends. */
export function showWindow() {
  const place = document.body.appendChild(document.createElement('div'))
  // As high as the window, like the page's own.
  place.id = 'root'
  const root = createRoot(place)
  onTestFinished(() => {
    root.unmount()
    place.remove()
  })
  root.render(<AppRoot />)
  return place
}

/** The window of a user who has these recordings, and setup behind them. */
export async function openWindow(settings: StoredSettings = {}, recordings: ApiRecording[] = TWO) {
  const server = madeUpServer(recordings)
  server.settings = settings
  rememberSetupDone()
  const place = showWindow()
  const rows = () => place.querySelectorAll('[data-id]')
  await expect.poll(() => rows().length).toBeGreaterThan(0)
  return {
    server,
    hasRows: (count: number) => expect.poll(rows).toHaveLength(count),
    says: (text: string) => expect.poll(() => place.textContent).toMatch(text),
  }
}
