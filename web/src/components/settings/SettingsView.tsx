/*
 * Draws the settings screen: a header with the way back, a button that asks the window to process
 * the library, the tabs, and the panels below them. The chosen tab is state here and goes down to
 * both the tab list and the panels, while other code switches it by leaving a request that is
 * taken here. The settings are fetched once pending edits are saved. Until they come, a loading
 * line or the error stands where the panels would be.
 */
import { ArrowLeft, Settings } from 'lucide-react'
import { useEffect, useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { SettingsResponse } from '#shared/settings.ts'
import { fetchSettings } from '../../data/api/settings.ts'
import { PROCESS_LIBRARY_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { useSharedAnalyzeRun } from '../../state/analyzeRun.tsx'
import { useAppName } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import {
  initialSettingsTab,
  notifySettingsTabShown,
  onSettingsTabRequest,
  takeSettingsTabRequest,
} from '../../state/settingsTabs.ts'
import { Button } from '../controls/Button.tsx'
import { SettingsPanels } from './SettingsPanels.tsx'
import { SettingsTabList } from './SettingsTabList.tsx'

/** The menu that led here is gone, and the focus with it. */
const takeFocus = (heading: HTMLElement | null) => heading?.focus()

/** Where the user says how the app works, and sees to the library as a whole. */
export function SettingsView() {
  const { dispatch, editsSaved } = useLibrary()
  const { analyzing } = useSharedAnalyzeRun()
  const appName = useAppName()
  const [tab, setTab] = useState(initialSettingsTab)
  // Null until the fetch has answered. The panels are mounted only after that, so they can count
  // on having settings from their first render.
  const [opened, setOpened] = useState<SettingsResponse | null>(null)
  const [error, setError] = useState<string | null>(null)

  // A request may have been left before this view was mounted, so one is looked for at once and
  // then again at each notice. With no request waiting, the tab stays as it is.
  useEffect(() => {
    const goToRequested = () => {
      const requested = takeSettingsTabRequest()
      if (requested) setTab(requested)
    }
    goToRequested()
    return onSettingsTabRequest(goToRequested)
  }, [])
  useEffect(() => notifySettingsTabShown(tab), [tab])
  // A failed save skips the fetch and lands in the same handler as a failed fetch, so either one
  // shows as the error.
  useEffect(() => {
    // What was changed here just before may still be on its way.
    editsSaved()
      .then(fetchSettings)
      .then(setOpened, (reason) => setError(errorMessage(reason)))
  }, [editsSaved])

  return (
    <main className="relative flex h-full flex-col">
      <header className="mx-auto grid w-full max-w-[45rem] gap-2 px-6 pt-3">
        <button
          type="button"
          className="nb-btn size-sm -ml-2 justify-self-start"
          onClick={() => dispatch({ type: 'SET_VIEW_MODE', mode: 'studio' })}
        >
          <ArrowLeft aria-hidden className="size-3.5" />
          Back to {appName}
        </button>
        <div className="flex h-8 items-center gap-2">
          <Settings aria-hidden className="size-5 text-soft" />
          <h1 ref={takeFocus} tabIndex={-1} className="flex-1 text-title font-semibold outline-none">
            Settings
          </h1>
          <Button onClick={() => sayOnWindow(PROCESS_LIBRARY_EVENT)}>
            {analyzing ? 'Processing…' : 'Process Library…'}
          </Button>
        </div>
        <SettingsTabList selected={tab} onSelect={setTab} />
      </header>
      {opened && <SettingsPanels tab={tab} opened={opened} />}
      {!opened && (
        <div className="mx-auto w-full max-w-[45rem] px-6 py-6">
          {error === null ? (
            <p className="text-soft transition-opacity delay-200 starting:opacity-0">Loading settings…</p>
          ) : (
            <p role="alert" className="select-text">
              {error}
            </p>
          )}
        </div>
      )}
    </main>
  )
}
