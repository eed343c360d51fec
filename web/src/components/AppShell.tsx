import { useEffect, useState } from 'react'
import type { StartupVerdict } from '#shared/startup.ts'
import { fetchStartup } from '../data/api/startup.ts'
import { onServerContact, serverContact, watchServer } from '../data/serverContact.ts'
import { useLibrary } from '../state/library.tsx'
import { chooseScreen } from './chooseScreen.ts'
import { MainView } from './MainView.tsx'
import { RecordingPill } from './recording/RecordingPill.tsx'
import { ThemeButton } from './topBar/ThemeButton.tsx'
import { TopBar } from './topBar/TopBar.tsx'

/** Until the server says otherwise, the library may be opened. */
function useStartup() {
  const [startup, setStartup] = useState<StartupVerdict>({ kind: 'ok' })
  useEffect(() => {
    fetchStartup().then(setStartup, () => {})
  }, [])
  return startup
}

/** The window's frame. The notebook brings a top bar of its own. */
export function AppShell() {
  const { state, refresh } = useLibrary()
  const startup = useStartup()
  const screen = chooseScreen(state)

  useEffect(watchServer, [])
  useEffect(
    () =>
      onServerContact(() => {
        if (serverContact() === 'back') void refresh({ force: true })
      }),
    [refresh],
  )

  return (
    <div className="flex h-full flex-col">
      {(startup.kind !== 'ok' || screen !== 'notebook') && (
        <TopBar>
          <RecordingPill />
          <ThemeButton data-help="settings-top-bar/sun-or-moon" tip={false} />
        </TopBar>
      )}
      <div className="min-h-0 flex-1">
        <MainView startup={startup} screen={screen} />
      </div>
    </div>
  )
}
