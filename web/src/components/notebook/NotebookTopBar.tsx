import { ThemeButton } from '../topBar/ThemeButton.tsx'
import { TopBar } from '../topBar/TopBar.tsx'

export const NotebookTopBar = () => (
  <TopBar>
    <ThemeButton data-help="notebook-top-bar/sun-or-moon" />
  </TopBar>
)
