import type { ComponentProps } from 'react'
import { HelpButton } from '../help/HelpButton.tsx'
import { RecordingPill } from '../recording/RecordingPill.tsx'
import { RunChip } from './RunChip.tsx'
import { ThemeButton } from './ThemeButton.tsx'
import { TopBar } from './TopBar.tsx'

/** The bar over the screens without the notebook. */
export const AppMenuBar = (props: Pick<ComponentProps<typeof TopBar>, 'brandHidden'>) => (
  <TopBar {...props} helpId="settings-top-bar">
    <RunChip />
    <RecordingPill />
    <ThemeButton data-help="settings-top-bar/sun-or-moon" tip={false} />
    <HelpButton tip={false} />
  </TopBar>
)
