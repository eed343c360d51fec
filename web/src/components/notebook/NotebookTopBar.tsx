import { HelpButton } from '../help/HelpButton.tsx'
import { ThemeButton } from '../topBar/ThemeButton.tsx'
import { TopBar } from '../topBar/TopBar.tsx'
import { TunerButton } from '../tuner/TunerButton.tsx'

export const NotebookTopBar = () => (
  <TopBar helpId="notebook-top-bar">
    <TunerButton />
    <ThemeButton data-help="notebook-top-bar/sun-or-moon" />
    <HelpButton />
  </TopBar>
)
