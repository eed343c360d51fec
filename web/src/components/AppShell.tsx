/*
 * Puts the window together: banners on top, the menu bar where one is wanted, the main view beside
 * the help column, and the dialogs. Startup and onboarding decide which of these appear, and
 * chooseScreen makes the screen for MainView from onboarding and the library's state. Window
 * events change the view mode or open the setup preview.
 */
import { useEffect, useState } from 'react'
import { BETA_SCOPE } from '../data/betaScope.ts'
import { onServerContact, serverContact, watchServer } from '../data/serverContact.ts'
import {
  NEW_RECORDING_EVENT,
  onWindowEvent,
  SETTINGS_EVENT,
  SETUP_PREVIEW_EVENT,
  TUNER_EVENT,
} from '../data/windowEvents.ts'
import { watchFocus } from '../lib/lostFocus.ts'
import { useLibrary } from '../state/library.tsx'
import type { ViewMode } from '../state/libraryState.ts'
import { chooseScreen } from './chooseScreen.ts'
import { WindowDialogs } from './dialogs/WindowDialogs.tsx'
import { useOnboarding } from './firstUse/useOnboarding.ts'
import { HelpColumn } from './help/HelpColumn.tsx'
import { MainView } from './MainView.tsx'
import { SyncBanner } from './SyncBanner.tsx'
import { BossNoteBarGate } from './testers/BossNoteBarGate.tsx'
import { AppMenuBar } from './topBar/AppMenuBar.tsx'
import { UpdateBanner } from './UpdateBanner.tsx'

/** The window's frame. The notebook brings a top bar of its own, and setup has none. */
export function AppShell() {
  const { state, refresh, dispatch } = useLibrary()
  const { startup, onboarding, complete } = useOnboarding()
  const screen = chooseScreen(onboarding, state)
  const isBlocked = startup.kind !== 'ok'
  // A blocked startup counts as set up, so that the menu bar and the dialogs are at hand there
  // too.
  const isSetUp = isBlocked || onboarding === 'done'
  const [isPreviewing, setPreviewing] = useState(false)
  // The keys are the library's there, and would change it under the preview.
  if (isPreviewing && screen === 'notebook') setPreviewing(false)

  useEffect(watchServer, [])
  useEffect(watchFocus, [])
  useEffect(
    () =>
      onServerContact(() => {
        // Only a return loads the library again; other changes of contact are passed over.
        if (serverContact() === 'back') void refresh({ force: true })
      }),
    [refresh],
  )
  useEffect(() => {
    // During setup or a blocked startup these events must not change the view behind what is
    // shown.
    if (isBlocked || !isSetUp) return
    // The preview is ended first, as MainView keeps the screen beneath it inert.
    const show = (mode: ViewMode) => () => {
      setPreviewing(false)
      dispatch({ type: 'SET_VIEW_MODE', mode })
    }
    const stops = [
      onWindowEvent(SETTINGS_EVENT, show('settings')),
      onWindowEvent(NEW_RECORDING_EVENT, show('studio')),
      onWindowEvent(TUNER_EVENT, show('studio')),
      onWindowEvent(SETUP_PREVIEW_EVENT, () => setPreviewing(true)),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [isBlocked, isSetUp, dispatch])

  // A blocked startup gets the menu bar whatever the screen, because MainView then shows no
  // notebook that could bring its own.
  return (
    <div className="flex h-full flex-col">
      <UpdateBanner />
      {BETA_SCOPE.phoneSync && <SyncBanner />}
      {isSetUp && (isBlocked || screen !== 'notebook') && <AppMenuBar brandHidden={isPreviewing} />}
      <div className="flex min-h-0 flex-1">
        <div className="relative min-w-0 flex-1">
          <MainView
            startup={startup}
            screen={screen}
            onSetUp={complete}
            endPreview={isPreviewing ? () => setPreviewing(false) : null}
          />
        </div>
        <div data-beside-page className="contents">
          <HelpColumn isSettingUp={!isBlocked && onboarding === 'needed'} />
        </div>
      </div>
      <BossNoteBarGate />
      <WindowDialogs isSetUp={isSetUp} />
    </div>
  )
}
