import { ThemeButton } from '../ThemeButton.tsx'
import { TopBar } from '../TopBar.tsx'

export const NotebookTopBar = () => (
  <TopBar>
    <ThemeButton data-help="notebook-top-bar/sun-or-moon" />
  </TopBar>
)
