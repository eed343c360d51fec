import type { StartupVerdict } from '#shared/startup.ts'
import { useKeyboardShortcuts } from '../state/library.tsx'
import type { chooseScreen } from './chooseScreen.ts'
import { FullDiskAccess } from './noLibrary/FullDiskAccess.tsx'
import { LibraryNeedsAttention } from './noLibrary/LibraryNeedsAttention.tsx'
import { LoadError } from './noLibrary/LoadError.tsx'
import NotebookView from './notebook/NotebookView.tsx'
import { usePlaybackEngine } from './player/usePlaybackEngine.ts'

const SCREENS = {
  notebook: NotebookView,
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
}

export function MainView({ startup, screen }: MainViewProps) {
  useKeyboardShortcuts()
  usePlaybackEngine()
  if (startup.kind !== 'ok') return <LibraryNeedsAttention status={startup} />
  const Screen = SCREENS[screen]
  return <Screen />
}
