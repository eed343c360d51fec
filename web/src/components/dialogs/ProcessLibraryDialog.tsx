/*
 * Lets the user pick a share of the library by audio size, and whether finished takes are done
 * again, then starts a run with that pair. The run lives in shared state: the dialog, Progress and
 * RunButtons read it through the same hook, so they agree on its state without passing it along.
 * `analyzing` decides what is drawn: progress with pause and cancel during a run, otherwise the
 * note on models with Close and Process Files. A message from the run shows in either case.
 */
import { Pause, Play, X } from 'lucide-react'
import { type ReactNode, type RefObject, useEffect, useId, useRef, useState } from 'react'
import { formatBytes } from '#shared/formatBytes.ts'
import { LIBRARY_PERCENTS, type LibraryPercent } from '#shared/libraryPercents.ts'
import { fetchSettings } from '../../data/api/settings.ts'
import { isProcessed } from '../../data/processed.ts'
import { isSecondPress } from '../../lib/secondPress.ts'
import { useSharedAnalyzeRun } from '../../state/analyzeRun.tsx'
import { missingModels } from '../../state/firstUse.ts'
import { useLibrary } from '../../state/library.tsx'
import { USUAL_CHOICE } from '../../state/runFollower.ts'
import { useSetupText } from '../../state/setupWordsInForce.ts'
import { Button } from '../controls/Button.tsx'
import { CloseButton } from '../controls/CloseButton.tsx'
import { DialogFrame } from '../controls/DialogFrame.tsx'
import { ProgressBar } from '../controls/ProgressBar.tsx'
import { Switch } from '../controls/Switch.tsx'

/** Has a share of the library heard, written down and named, and shows how far that is. Closing it stops nothing. */
export function ProcessLibraryDialog({ onClose }: { onClose: () => void }) {
  const id = useId()
  const { state } = useLibrary()
  const run = useSharedAnalyzeRun()
  const { analyzing, message, start } = run
  // Left alone while a run is on, so once that ends the controls go back to what was picked here,
  // even if the run had other values.
  const [choice, setChoice] = useState(USUAL_CHOICE)
  // The run may be another one than was asked for here: there is one at a time.
  const { percent, force } = analyzing ? run : choice
  // Those that were only listened to, as a run does first with all it works on, have no words yet.
  const finishedCount = state.recordings.filter(isProcessed).length
  // Shared by two buttons that are never mounted together: Process Files while nothing runs, and
  // Pause or Resume during a run. That way the focus effect needs one ref for both.
  const next = useRef<HTMLButtonElement>(null)
  const close = useRef<HTMLButtonElement>(null)

  // Tells the end of a run from a dialog opened with no run on, since `analyzing` is false in
  // both. It is a ref because writing it must not cause another render.
  const wasAnalyzing = useRef(analyzing)
  // Refs are attached before effects run, so `next` and `close` already point at the buttons of
  // the new state. On opening, the remembered and current values are equal and `next` gets the
  // focus; from false to true it is Pause, from true to false it is Close.
  useEffect(() => {
    // At the end of a run Close gets the focus: somebody may be about to press Pause, and would begin another one.
    const hasEnded = wasAnalyzing.current && !analyzing
    // Has to follow the comparison: written earlier, both values would be the same and no end
    // would be noticed.
    wasAnalyzing.current = analyzing
    ;(hasEnded ? close : next).current?.focus()
  }, [analyzing])

  // The size beside "How much" is plain arithmetic on the total: 2,000,000,000 bytes at 25 percent
  // give 500,000,000, with fractions of a byte dropped. Both controls replace the whole choice, so
  // each passes the other's shown value along. With no audio at all, Process Files is disabled.
  return (
    <DialogFrame
      aria-labelledby={`${id}title`}
      aria-describedby={`${id}about`}
      className="w-110"
      onClose={onClose}
    >
      <header className="grid grid-cols-[1fr_auto] gap-x-4 gap-y-1 p-4">
        <h2 id={`${id}title`} className="font-semibold">
          Process Library
        </h2>
        <CloseButton label="Close" className="-mt-1 -mr-1" onClick={onClose} />
        <p id={`${id}about`} className="col-span-2 text-soft">
          Classifies, transcribes and titles a slice of your takes, measured by audio size. Everything runs on
          this Mac.
        </p>
      </header>

      <Part
        title="How much"
        aside={`≈ ${formatBytes(Math.floor((state.totalAudioBytes * percent) / 100))} of ${state.totalAudioBytesLabel}`}
      >
        <PercentChoice
          percent={percent}
          onPercent={(chosen) => setChoice({ percent: chosen, force })}
          disabled={analyzing}
        />
      </Part>

      <Part title="Options">
        <div className="flex items-center justify-between gap-4">
          <div>
            <p id={`${id}force`}>Overwrite finished takes</p>
            {/* As high in one line as in two, so that the switch doesn't move as it's pressed. */}
            <p className="min-h-[2lh] text-small text-soft">
              {force
                ? 'Takes already transcribed are processed again. Names given in Voice Memos are replaced, too.'
                : 'Takes already transcribed are skipped.'}
            </p>
          </div>
          <Switch
            aria-labelledby={`${id}force`}
            checked={force}
            disabled={analyzing}
            onCheckedChange={(isOn) => setChoice({ percent, force: isOn })}
          />
        </div>
      </Part>

      {analyzing ? <Progress /> : <MissingModelsNote />}
      {message !== null && (
        <p role="status" className="border-t border-line px-4 py-3 select-text">
          {message}
        </p>
      )}

      <footer className="flex min-h-14 items-center justify-end gap-2 border-t border-line px-4">
        <p className="flex-1 text-small text-soft">
          {finishedCount > 0 && `${finishedCount} transcribed so far`}
        </p>
        {analyzing ? (
          <RunButtons next={next} />
        ) : (
          <>
            <Button ref={close} onClick={onClose}>
              Close
            </Button>
            <Button
              ref={next}
              look="main"
              disabled={state.totalAudioBytes === 0}
              onClick={() => void start({ percent, force })}
            >
              Process Files
            </Button>
          </>
        )}
      </footer>
    </DialogFrame>
  )
}

/** Without its models, a run names nothing. */
function MissingModelsNote() {
  const text = useSetupText()
  // Empty until the settings have been read, and still empty if that fails, so no model is called
  // missing on a guess.
  const [missing, setMissing] = useState<ReturnType<typeof missingModels>>([])
  // The note is unmounted during a run, so the settings are read again when one ends. A failed
  // read is swallowed, since the note is a hint and doesn't hold back Process Files.
  useEffect(() => {
    fetchSettings().then(
      (settings) => setMissing(missingModels(settings)),
      () => {},
    )
  }, [])
  if (!missing.length) return null
  return (
    <div className="border-t border-line px-4 py-3 text-small">
      {missing.map(({ model, label }) => (
        <p key={model.id}>{text('models', label)}: not downloaded yet. Download it in Settings › General.</p>
      ))}
    </div>
  )
}

interface PartProps {
  title: string
  /**
   * Stands at the right end of the title's row. Left out, its paragraph is still drawn, but empty.
   */
  aside?: string
  children: ReactNode
}

const Part = ({ title, aside, children }: PartProps) => (
  <section className="grid gap-2 border-t border-line px-4 py-3">
    <div className="flex items-baseline justify-between">
      <h3 className="font-medium">{title}</h3>
      <p className="text-small text-soft">{aside}</p>
    </div>
    {children}
  </section>
)

interface PercentChoiceProps {
  /**
   * Wider than LibraryPercent: a number that isn't among the choices is accepted and leaves all of
   * them unticked.
   */
  percent: number
  onPercent: (percent: LibraryPercent) => void
  disabled: boolean
}

/**
 * The radio inputs are real but transparent, laid over their labels, so that clicks and arrow keys
 * work natively while the label draws the ticked, focused and disabled looks. A press changes
 * nothing until the parent hands back the new `percent`. The grid has five columns, so a sixth
 * choice would wrap to a second row.
 */
const PercentChoice = ({ percent, onPercent, disabled }: PercentChoiceProps) => (
  <div
    role="radiogroup"
    aria-label="Percent of total audio size to transcribe"
    className="grid grid-cols-5 rounded-control border border-line p-0.5"
  >
    {LIBRARY_PERCENTS.map((choice) => (
      <label
        key={choice}
        className="relative grid h-7 place-content-center rounded-control text-soft hover:text-text has-checked:bg-accent-ground has-checked:font-medium has-checked:text-accent has-focus-visible:outline-2 has-focus-visible:outline-accent has-[:disabled:not(:checked)]:opacity-50"
      >
        <input
          type="radio"
          name="process-percent"
          className="absolute inset-0 opacity-0"
          checked={choice === percent}
          disabled={disabled}
          onChange={() => onPercent(choice)}
        />
        {choice}%
      </label>
    ))}
  </div>
)

function Progress() {
  // A null `fraction` is passed on as null and not as 0, so that unknown progress isn't shown as
  // none. A known one is rounded to whole percents: 0.426 becomes 43.
  const { state, label, fraction } = useSharedAnalyzeRun()
  return (
    <Part title="Progress">
      {/* As high with one line as with two, so that nothing moves as the words change. */}
      <p role="status" className="min-h-10">
        {label}
      </p>
      <ProgressBar
        label="Transcribe progress"
        value={fraction === null ? null : Math.round(fraction * 100)}
        max={100}
      />
      <p className="text-small text-soft">
        {state === 'cancelled'
          ? 'Stopping the current take. Finished takes are kept.'
          : 'Pause and cancel take effect on the current take. Finished takes are kept.'}
      </p>
    </Part>
  )
}

/**
 * The ref comes from the dialog, whose effect focuses Pause when a run begins. Without the check
 * for a second press, a double click on Process Files could begin a run and pause it at once.
 */
function RunButtons({ next }: { next: RefObject<HTMLButtonElement | null> }) {
  const { state, controlBusy, togglePause, cancel } = useSharedAnalyzeRun()
  const isPaused = state === 'paused'
  // Icon and label tell what a press will do, not how things stand: a paused run shows Play and
  // "Resume".
  const Icon = isPaused ? Play : Pause
  // A cancelled run can still be finishing its current take, so both buttons stay busy until the
  // dialog swaps them for Close and Process Files.
  const isHeld = controlBusy || state === 'cancelled'
  return (
    <>
      <Button busy={isHeld} className="text-danger" onClick={cancel}>
        <X aria-hidden className="size-4" />
        Cancel run
      </Button>
      <Button
        busy={isHeld}
        ref={next}
        look="main"
        // The second press of a double click on Process Files lands here.
        onClick={(event) => !isSecondPress(event) && togglePause()}
      >
        <Icon aria-hidden className="size-4" />
        {isPaused ? 'Resume' : 'Pause'}
      </Button>
    </>
  )
}
