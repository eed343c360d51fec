import { type ComponentProps, useEffect } from 'react'
import type { StartupVerdict } from '#shared/startup.ts'
import { useKeyboardShortcuts, useLibrary } from '../state/library.tsx'
import { libraryKeyDown, settingsKeyDown } from '../state/listKeys.ts'
import type { chooseScreen } from './chooseScreen.ts'
import { FirstUseWizard } from './firstUse/FirstUseWizard.tsx'
import { SetupPreview } from './firstUse/SetupPreview.tsx'
import { FullDiskAccess } from './noLibrary/FullDiskAccess.tsx'
import { LibraryNeedsAttention } from './noLibrary/LibraryNeedsAttention.tsx'
import { LoadError } from './noLibrary/LoadError.tsx'
import NotebookView from './notebook/NotebookView.tsx'
import { saveUnsaved } from './notebook/words/unsavedWords.ts'
import { usePlaybackEngine } from './player/usePlaybackEngine.ts'
import { useStopBySpace } from './recording/TakeRecorderProvider.tsx'
import { SettingsView } from './settings/SettingsView.tsx'
import { SetupWordsProvider } from './testers/SetupWordsProvider.tsx'
import { TourPlayer } from './tour/TourPlayer.tsx'

/** The library's keys work here alone: on other screens most would change what nobody sees. */
function Notebook() {
  useKeyboardShortcuts(libraryKeyDown, useStopBySpace())
  return (
    // Help leaves a small window no room for both columns. The open track then stays in sight, and the list is scrolled to.
    <div className="flex h-full flex-row-reverse overflow-x-auto">
      <div className="min-w-200 flex-1">
        <NotebookView />
      </div>
    </div>
  )
}

function SettingsKeys() {
  useKeyboardShortcuts(settingsKeyDown, useStopBySpace())
  return null
}

const SCREENS = {
  notebook: Notebook,
  settings: SettingsView,
  'full-disk-access': FullDiskAccess,
  'load-error': LoadError,
  // Most libraries are there before anybody could read this, so it takes its time to appear.
  loading: () => (
    <main className="grid h-full place-content-center text-soft transition-opacity delay-200 starting:opacity-0">
      Loading Voice Memos from this Mac…
    </main>
  ),
}

interface MainViewProps {
  startup: StartupVerdict
  screen: ReturnType<typeof chooseScreen>
  onSetUp: ComponentProps<typeof FirstUseWizard>['onComplete']
  /** Setup is looked at again, over the screen; null while it isn't. */
  endPreview: (() => void) | null
}

export function MainView({ startup, screen, onSetUp, endPreview }: MainViewProps) {
  const { onReceived } = useLibrary()
  usePlaybackEngine()
  useEffect(() => onReceived(saveUnsaved), [onReceived])
  if (startup.kind !== 'ok') return <LibraryNeedsAttention status={startup} />
  if (screen === 'setup') {
    return (
      <SetupWordsProvider>
        <FirstUseWizard onComplete={onSetUp} />
      </SetupWordsProvider>
    )
  }
  const Screen = SCREENS[screen]
  return (
    <>
      <div className="h-full" inert={endPreview !== null}>
        <Screen />
      </div>
      {endPreview && <SetupPreview onClose={endPreview} />}
      {screen === 'settings' && !endPreview && <SettingsKeys />}
      {(screen === 'notebook' || screen === 'settings') && (
        <TourPlayer isNotebookShown={screen === 'notebook'} />
      )}
    </>
  )
}
