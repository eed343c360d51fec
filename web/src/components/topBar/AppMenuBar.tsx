import { RecordingPill } from '../recording/RecordingPill.tsx'
import { ThemeButton } from './ThemeButton.tsx'
import { TopBar } from './TopBar.tsx'

/** The bar over the screens without the notebook. */
export const AppMenuBar = () => (
  <TopBar helpId="settings-top-bar">
    <RecordingPill />
    <ThemeButton data-help="settings-top-bar/sun-or-moon" tip={false} />
  </TopBar>
)
