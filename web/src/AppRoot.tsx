import { AppShell } from './components/AppShell.tsx'
import { TakeRecorderProvider } from './components/recording/TakeRecorderProvider.tsx'
import { TunerProvider } from './components/tuner/TunerProvider.tsx'
import { AnalyzeRunProvider } from './state/analyzeRun.tsx'
import { EditionProvider } from './state/edition.tsx'
import { LibraryProvider } from './state/library.tsx'
import { SettingsProvider } from './state/settings.tsx'

/** Each provider may use those around it. */
export const AppRoot = () => (
  <EditionProvider>
    <SettingsProvider>
      <LibraryProvider>
        <AnalyzeRunProvider>
          <TakeRecorderProvider>
            <TunerProvider>
              <AppShell />
            </TunerProvider>
          </TakeRecorderProvider>
        </AnalyzeRunProvider>
      </LibraryProvider>
    </SettingsProvider>
  </EditionProvider>
)
