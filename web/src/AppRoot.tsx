import { AppShell } from './components/AppShell.tsx'
import { EditionProvider } from './state/edition.tsx'
import { LibraryProvider } from './state/library.tsx'
import { PreferencesProvider } from './state/preferences.tsx'
import { TriageLabelsProvider } from './state/triageLabels.tsx'

/** Each provider may use those around it. */
export const AppRoot = () => (
  <EditionProvider>
    <TriageLabelsProvider>
      <PreferencesProvider>
        <LibraryProvider>
          <AppShell />
        </LibraryProvider>
      </PreferencesProvider>
    </TriageLabelsProvider>
  </EditionProvider>
)
