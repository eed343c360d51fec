/*
 * Lets the pages of setup be paged through outside of setup, over whatever view holds it. The
 * stored answers are read once and go into every page as one data object, whose callbacks do
 * nothing. The index names the step, the step picks its page, and StepFrame's buttons move the
 * index until the last step closes the preview. Focus and the note of which step is shown are put
 * back when it goes.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { FIRST_USE_STEPS, type FirstUseStep, firstUseStepAt, modelsReady } from '../../state/firstUse.ts'
import { noteFirstUseStepShown } from '../../state/stepShown.ts'
import { CloseButton } from '../controls/CloseButton.tsx'
import { SetupWordsProvider } from '../testers/SetupWordsProvider.tsx'
import { ControlsInert } from './EditablePage.tsx'
import { LibraryPercentChooser } from './LibraryPercentChooser.tsx'
import { ModelsStep } from './ModelsStep.tsx'
import type { ModelDownload } from './modelDownloads.ts'
import { NotesStep } from './NotesStep.tsx'
import { NOTHING_READ, readSetupAnswers } from './readSetupAnswers.ts'
import { StepFrame } from './StepFrame.tsx'
import type { SetupAnswers, SetupStepData } from './setupStepData.ts'
import { TermsAndProfileStep } from './TermsAndProfileStep.tsx'
import { VoiceMemosStep } from './VoiceMemosStep.tsx'
import { WelcomeStep } from './WelcomeStep.tsx'

/**
 * The models page gets this for both of its downloads: no progress, no stop, and actions that can
 * be called without effect.
 */
const IDLE: ModelDownload = {
  percent: null,
  stopped: null,
  start: () => {},
  remove: async () => {},
  removing: false,
}

/** With the stored switch on, the page about Notes would have macOS ask for access at once. */
function withoutNotesSwitch({ settings, ...answers }: SetupAnswers): SetupAnswers {
  // Without settings there is no switch to take out, so the answers go on as they came.
  if (!settings) return { settings, ...answers }
  // The rest pattern makes a copy without the key, so the object that was read isn't changed.
  const { appleNotesSyncEnabled: _, ...stored } = settings.stored
  return { ...answers, settings: { ...settings, stored } }
}

/** The steps of setup, to be looked at again. Nothing is saved or started, but for the words that a tester edits. */
function Preview({ onClose }: { onClose: () => void }) {
  const [answers, setAnswers] = useState(NOTHING_READ)
  const [index, setIndex] = useState(0)
  const step = firstUseStepAt(index)

  // The answers pass through withoutNotesSwitch before a page can see them. The void matters, as
  // React would take a returned promise for a cleanup.
  useEffect(() => void readSetupAnswers().then((read) => setAnswers(withoutNotesSwitch(read))), [])
  useEffect(() => noteFirstUseStepShown(step), [step])
  // Kept apart from the effect above: as its cleanup, null would be noted between every two steps
  // and not just at the end.
  useEffect(() => () => noteFirstUseStepShown(null), [])

  // Read during the first render, because StepFrame's heading takes the focus as soon as it's in
  // the page, before effects run.
  const [before] = useState(() => document.activeElement)
  useEffect(
    () => () => {
      // When a focused element is removed, the focus falls to the body. If it's elsewhere by now,
      // the user has moved on and it stays there.
      if (document.activeElement === document.body && before instanceof HTMLElement) before.focus()
    },
    [before],
  )
  const close = useStableCallback(onClose)
  useEffect(() => {
    const hearKey = (event: KeyboardEvent) => {
      // An Escape that something else has already handled, or that belongs to text being composed
      // with an input method, must not close the preview.
      if (event.key === 'Escape' && !event.defaultPrevented && !event.isComposing) close()
    }
    window.addEventListener('keydown', hearKey)
    return () => window.removeEventListener('keydown', hearKey)
  }, [close])

  // The answers are spread first, so that the fields below win over any of the same name.
  const data: SetupStepData = {
    ...answers,
    summaryError: null,
    refresh: async () => {},
    onError: () => {},
    setStepGate: () => {},
  }
  const ready = modelsReady(answers.settings)

  // Functions rather than elements, so that just the page of the current step is made. The Record
  // has the compiler ask for a page when a step is added.
  const pages: Record<FirstUseStep, () => ReactNode> = {
    welcome: () => <WelcomeStep />,
    models: () => <ModelsStep data={data} downloads={{ whisper: IDLE, title: IDLE }} ready={ready} />,
    voiceMemos: () => <VoiceMemosStep data={data} />,
    notes: () => <NotesStep data={data} />,
    name: () => <TermsAndProfileStep data={data} />,
    show: () => (
      <>
        <p className="text-soft">Setup’s first run comes here; the preview doesn’t start it.</p>
        <LibraryPercentChooser libraryPercent={null} onLibraryPercent={() => {}} />
      </>
    ),
  }

  // Next closes the preview once index + 1 reaches the number of steps. Back needs no lower bound
  // here, since StepFrame disables it at index 0.
  return (
    <section aria-label="Setup preview" className="absolute inset-0 flex flex-col bg-ground">
      <header className="flex items-center gap-3 border-b border-line bg-surface px-3 py-1 text-small text-soft">
        <p className="flex-1">
          Setup preview: nothing here is saved or started. With edit mode on (⌘E), click a page’s words to
          edit them.
        </p>
        <CloseButton label="Close the preview" onClick={onClose} />
      </header>
      <div className="min-h-0 flex-1">
        <ControlsInert value>
          <StepFrame
            index={index}
            onBack={() => setIndex(index - 1)}
            onNext={() => (index + 1 < FIRST_USE_STEPS.length ? setIndex(index + 1) : onClose())}
          >
            {pages[step]()}
          </StepFrame>
        </ControlsInert>
      </div>
    </section>
  )
}

/**
 * The provider has to be outside Preview, so that the hooks that read the words run beneath it.
 */
export const SetupPreview = ({ onClose }: { onClose: () => void }) => (
  <SetupWordsProvider>
    <Preview onClose={onClose} />
  </SetupWordsProvider>
)
