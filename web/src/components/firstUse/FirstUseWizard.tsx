/*
 * Walks the user through setup one step at a time: an index picks the step, one table draws its
 * page and another decides whether Next is enabled. Both read the setup answers and the model
 * downloads, and most pages get these as one data object, through which they also report errors
 * and hand up a gate. Next awaits that gate before it moves on. The last step depends on a stage
 * worked out from terms, library access and models, and passing it calls onComplete with the
 * chosen share instead of advancing.
 */
import { CircleHelp } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import type { LibraryPercent } from '#shared/libraryPercents.ts'
import { logFirstUseEvent, sendFunnelError } from '../../data/api/setup.ts'
import { termsAccepted } from '../../data/terms.ts'
import { usePoll } from '../../lib/usePoll.ts'
import {
  downloadNote,
  FIRST_USE_STEPS,
  type FirstUseStep,
  firstUseStepAt,
  modelsReady,
  modelsUnderWay,
  showStage,
} from '../../state/firstUse.ts'
import { useSetupText, useSetupWords } from '../../state/setupWordsInForce.ts'
import { noteFirstUseStepShown } from '../../state/stepShown.ts'
import { toggleHelp, useHelpOpen } from '../help/helpOpen.ts'
import { LibraryPercentChooser } from './LibraryPercentChooser.tsx'
import { ModelsWaitPanel } from './ModelCards.tsx'
import { ModelsStep } from './ModelsStep.tsx'
import { useModelDownloads } from './modelDownloads.ts'
import { NotesStep } from './NotesStep.tsx'
import { ShowStep } from './ShowStep.tsx'
import { StepFrame } from './StepFrame.tsx'
import { isLibraryReadable, type SetupStepData, type StepGate } from './setupStepData.ts'
import { TermsAndProfileStep } from './TermsAndProfileStep.tsx'
import { useSetupAnswers } from './useSetupAnswers.ts'
import { VoiceMemosStep } from './VoiceMemosStep.tsx'
import { WelcomeStep } from './WelcomeStep.tsx'

const LOOK_AGAIN_MS = 3000

/** Below the edge of a small window an error would go unseen, and Next seem dead. */
const bringIntoSight = (error: HTMLElement | null) => error?.scrollIntoView({ block: 'nearest' })

/** Gives way to help, which has a button of its own to close it. */
function SetupHelpButton() {
  const text = useSetupText()
  const isOpen = useHelpOpen()
  return (
    <button
      type="button"
      className="nb-btn size-icon absolute top-3 right-3 aria-pressed:invisible"
      aria-label={text('common', isOpen ? 'helpCloseLabel' : 'helpLabel')}
      aria-pressed={isOpen}
      title={text('common', isOpen ? 'helpCloseLabel' : 'helpTooltip')}
      onClick={toggleHelp}
    >
      <CircleHelp aria-hidden className="size-4" />
    </button>
  )
}

interface FirstUseWizardProps {
  /** Setup is over; given the share of the library to process now. */
  onComplete: (libraryPercent: LibraryPercent | null) => void
}

/** Six calm steps from the first start to the first titles. */
export function FirstUseWizard({ onComplete }: FirstUseWizardProps) {
  const words = useSetupWords()
  const text = useSetupText()
  const { answers, refresh } = useSetupAnswers()
  const { settings, summary } = answers
  const downloads = useModelDownloads({ settings, refresh })

  const [index, setIndex] = useState(0)
  const [error, setError] = useState<string | null>(null)
  const [gate, setGate] = useState<StepGate | null>(null)
  const [isBusy, setBusy] = useState(false)
  /** Known at once, where the state is still that of the last rendering. */
  const isMoving = useRef(false)
  const [isShowReady, setShowReady] = useState(false)
  const [isShowStarted, setShowStarted] = useState(false)
  // Ten percent is chosen beforehand, so a user who touches nothing still gets a first share
  // processed.
  const [libraryPercent, setLibraryPercent] = useState<LibraryPercent | null>(10)

  const step = firstUseStepAt(index)
  // The index counts from 0, the number from 1: at index 5 of six steps the number is 6, which
  // equals the length and makes it the last one.
  const number = index + 1
  const isLast = number === FIRST_USE_STEPS.length

  const ready = modelsReady(settings)
  // Null means that no download is running, while 0 is one that has just begun, so later tests
  // compare with null.
  const percent = { whisper: downloads.whisper.percent, title: downloads.title.percent }
  const libraryReadable = isLibraryReadable(answers)
  // Until the summary has come, both halves of nothingToRun are false, so a library not yet looked
  // at isn't taken for an empty one. A count of 0 matters only once the library is readable.
  const stage = showStage({
    termsAgreed: termsAccepted(settings?.stored.termsAcceptance),
    libraryReadable,
    nothingToRun: summary?.noStore === true || (libraryReadable && summary?.count === 0),
    modelsReady: ready.whisper && ready.title,
  })
  // Without recordings to run there is no ShowStep to call onReady, and Next would stay disabled.
  // State is set while rendering, so the check on isShowReady is needed to keep React from
  // rendering again without end.
  if (step === 'show' && stage === 'nothing' && !isShowReady) setShowReady(true)
  // Both were settled on the steps before. What couldn't be read for a moment must not be the end of setup.
  usePoll(refresh, LOOK_AGAIN_MS, step === 'show' && (stage === 'access' || stage === 'terms'))
  // A download that the connection broke off goes on by itself.
  const isStopped = (model: 'whisper' | 'title') => downloads[model].stopped !== null && !ready[model]
  // This isn't tied to a step, so a broken download is followed up on later pages too, until no
  // stopped model is still missing.
  usePoll(refresh, LOOK_AGAIN_MS, isStopped('whisper') || isStopped('title'))

  // Runs on each change of step, so going back logs the earlier step once more.
  useEffect(() => {
    logFirstUseEvent('first_use.step', { step, index: number })
    noteFirstUseStepShown(step)
  }, [step, number])
  // Stands apart from the effect above so that null is noted only when the wizard goes away, not
  // between two steps.
  useEffect(() => () => noteFirstUseStepShown(null), [])

  const data: SetupStepData = {
    ...answers,
    refresh,
    // Null clears the error and reports nothing. With a message, only the step goes to the funnel,
    // not the words.
    onError: (message) => {
      setError(message)
      if (message !== null) sendFunnelError(step)
    },
    setStepGate: setGate,
  }

  // Notes are optional and hold nobody up. Without the noStore case, a user whose library can't
  // become readable for lack of a store would be stuck on voiceMemos. The name step waits for its
  // gate, which is null at first and so keeps Next disabled.
  const isNextEnabled: Record<FirstUseStep, boolean> = {
    welcome: true,
    models: modelsUnderWay(ready, { whisper: percent.whisper !== null, title: percent.title !== null }),
    voiceMemos: libraryReadable || summary?.noStore === true,
    notes: true,
    name: gate?.ready === true,
    show: isShowReady,
  }

  // Whatever gate is held gets asked, whichever step shows, so a step must take its gate back when
  // it is left. A gate that throws counts as a refusal. No message is set here, so the gate has to
  // report its own through onError.
  async function passGate() {
    if (!gate) return true
    try {
      // The await matters: without it a rejected promise would leave the function past the catch.
      return await gate.beforeNext()
    } catch {
      return false
    }
  }

  async function next() {
    // Two presses within one rendering would both see isBusy as false. The ref turns the second
    // away, so the gate and onComplete don't run twice.
    if (isMoving.current) return
    isMoving.current = true
    setBusy(true)
    setError(null)
    const mayPass = await passGate()
    if (mayPass && isLast) {
      // Busy to the end: the library opens only once the server knows that setup is over.
      logFirstUseEvent('first_use.open_library', { step, index: number })
      onComplete(libraryPercent)
      return
    }
    // Unlocked after a refusal as well, so that the user can correct the answer and press Next
    // again.
    isMoving.current = false
    setBusy(false)
    // Unless the user went back meanwhile.
    if (mayPass) setIndex((now) => (now === index ? index + 1 : now))
  }

  // Asks no gate and works while one is still pending. If Next was pressed at index 2 and Back has
  // set 1 meanwhile, next finds that 1 isn't 2 and leaves the page alone.
  function back() {
    setError(null)
    setIndex(index - 1)
  }

  // Functions, so that only the shown page is built. A page loses its own state when it is left,
  // which is why the show step's progress and the chosen share are kept in the wizard.
  const pages: Record<FirstUseStep, () => ReactNode> = {
    welcome: () => <WelcomeStep />,
    models: () => <ModelsStep data={data} downloads={downloads} ready={ready} />,
    voiceMemos: () => <VoiceMemosStep data={data} />,
    notes: () => <NotesStep data={data} />,
    name: () => <TermsAndProfileStep data={data} />,
    show: () => (
      <>
        {stage === 'models' && <ModelsWaitPanel data={data} downloads={downloads} ready={ready} />}
        {(stage === 'terms' || stage === 'nothing') && <p className="text-soft">{text('show', stage)}</p>}
        {stage === 'start' && (
          <ShowStep
            started={isShowStarted}
            onStarted={() => setShowStarted(true)}
            onReady={() => setShowReady(true)}
            onContinue={() => void next()}
          />
        )}
        {stage !== 'terms' && (
          <LibraryPercentChooser libraryPercent={libraryPercent} onLibraryPercent={setLibraryPercent} />
        )}
      </>
    ),
  }

  // The models step and the waiting panel show progress on their cards, so the note is for the
  // steps between them.
  const isAfterModels = step === 'voiceMemos' || step === 'notes' || step === 'name'
  const note = isAfterModels && downloadNote(ready, percent, words)

  // The error is keyed by its text: a different message mounts a new paragraph, and bringIntoSight
  // scrolls to it again.
  return (
    <main className="relative h-full">
      <StepFrame
        index={index}
        nextDisabled={!isNextEnabled[step]}
        nextBusy={isBusy}
        onBack={back}
        onNext={() => void next()}
      >
        {pages[step]()}
        {note && (
          <p role="status" className="mt-8 text-small text-soft">
            {note}
          </p>
        )}
        {error !== null && (
          <p key={error} ref={bringIntoSight} role="alert" className="mt-4 font-medium select-text">
            {error}
          </p>
        )}
      </StepFrame>
      <SetupHelpButton />
    </main>
  )
}
