import { useMemo, useSyncExternalStore } from 'react'
import type { HelpWords } from '#shared/helpWords.ts'
import { mainViewLabel, showsLyricsView } from '../../data/edition.ts'
import {
  helpForFirstUseStep,
  helpForSettingsTab,
  helpPages,
  helpPagesInReach,
  helpViewFor,
} from '../../data/help.ts'
import { useAppName, useEdition } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { useTriageLabels } from '../../state/settings.tsx'
import { onSettingsTabShown, shownSettingsTab } from '../../state/settingsTabs.ts'
import { firstUseStepShown, onFirstUseStepShown } from '../../state/stepShown.ts'

/** The help there is in this app now, and which of it is about what the window shows. Without words it's the built-in one. */
export function useHelpPages(words: HelpWords | null) {
  const edition = useEdition()
  const appName = useAppName()
  const { labels } = useTriageLabels()
  const { keepers, hold } = labels
  const { viewMode } = useLibrary().state
  const step = useSyncExternalStore(onFirstUseStepShown, firstUseStepShown)
  const tab = useSyncExternalStore(onSettingsTabShown, shownSettingsTab)

  const isSetup = step !== null
  const pages = useMemo(() => {
    const names = { main: mainViewLabel(edition), keepers, maybe: hold }
    const options = { appName, lyrics: showsLyricsView(edition), ...(words && { words }) }
    return helpPagesInReach(helpPages(names, options), isSetup)
  }, [appName, edition, keepers, hold, words, isSetup])

  const pageId = isSetup ? 'setup' : helpViewFor(viewMode)
  const whole = pages.find(({ id }) => id === pageId)
  const page =
    whole &&
    (isSetup
      ? helpForFirstUseStep(whole, step)
      : pageId === 'settings'
        ? helpForSettingsTab(whole, tab)
        : whole)
  const hasIntro = !isSetup || page === whole || step === 'welcome'
  return {
    pages,
    pageId,
    /** Only the part about the tab or the step on screen, where there is one. */
    page,
    isNarrowed: page !== whole,
    hasIntro,
    /** What is edited of it, when that isn't all: each step of setup is a page to whoever writes it. */
    part:
      isSetup && page && page !== whole
        ? { sections: page.sections.map(({ id }) => id), intro: hasIntro }
        : undefined,
    /** Another one for every other place in the window. */
    place: `${pageId} ${tab} ${step}`,
  }
}
