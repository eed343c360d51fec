/*
 * Gives testers two buttons that replay the setup pages and the tour, and draws nothing for anyone
 * else. The buttons only send window events; whatever listens for these does the showing.
 */
import { useEffect, useState } from 'react'
import { fetchTesterFlag } from '../../data/api/testers.ts'
import { SETUP_PREVIEW_EVENT, SHOW_TOUR_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { Button } from '../controls/Button.tsx'
import { SettingsSection } from './SettingsSection.tsx'

/** Shows testers what users see only once. */
export function TesterSection() {
  // False until the answer says otherwise, so the section doesn't flash up for others.
  const [isTester, setTester] = useState(false)
  // An effect may return only a cleanup function, so void drops the promise.
  useEffect(() => void fetchTesterFlag().then(setTester), [])
  if (!isTester) return null

  return (
    <SettingsSection
      title="Setup preview (tester Mac)"
      helpId="settings-about"
      about="Show setup opens setup’s pages over the app. Nothing is saved, downloaded or run, and closing them comes back here. With edit mode on (⌘E), the welcome’s words can be edited in place. Show tour plays the tour that setup ends with; its words can be edited in the same way."
    >
      <div className="flex flex-wrap gap-2">
        <Button onClick={() => sayOnWindow(SETUP_PREVIEW_EVENT)}>Show setup</Button>
        <Button onClick={() => sayOnWindow(SHOW_TOUR_EVENT)}>Show tour</Button>
      </div>
    </SettingsSection>
  )
}
