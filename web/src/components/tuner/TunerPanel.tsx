/*
 * Draws the open tuner: the choice of tuning, then the readout or what to do about the microphone,
 * then a button for each string. It keeps no state of its own. Choices go to the shared tuner
 * through useTuner, and the phase and the reading come back the same way. A reading names its
 * string by its place in the current tuning, where the note is looked up.
 */
import { X } from 'lucide-react'
import { useEffect } from 'react'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { MicrophoneStep } from '../recording/MicrophoneStep.tsx'
import { centsLabel, STRIP_CENTS, stripCents, stripPercent } from './cents.ts'
import { useTuner } from './TunerProvider.tsx'
import { IN_TUNE_CENTS, type TunerReading } from './tunerSmoother.ts'
import { TUNINGS, type TunedString, tuningById } from './tunings.ts'

/**
 * Keyed by the two phases in which MicrophoneStep stands in for the readout.
 */
const NEEDS = {
  'needs-microphone':
    'Switch Pellucrane on under Privacy & Security → Microphone, then come back. The tuner starts listening on its own once it can hear you.',
  'needs-input':
    'The tuner listens to the input chosen under System Settings → Sound → Input. It starts on its own once there is one.',
}

function hint({ cents, inTune }: TunerReading) {
  if (inTune) return 'In tune'
  // Near enough, but the reading doesn't count as in tune yet. Only further off does the sign
  // decide: −1000 gives 'Tune up', +200 'Tune down'.
  if (Math.abs(cents) <= IN_TUNE_CENTS) return 'Hold it…'
  return cents < 0 ? 'Tune up' : 'Tune down'
}

interface ReadoutProps {
  reading: TunerReading | null
  /**
   * Undefined without a reading. Then the idle text shows in place of a note.
   */
  string: TunedString | undefined
  /** What it says while nothing is heard. */
  idle: string
}

const NoteName = ({ note, octave }: TunedString) => (
  <>
    {note}
    <sub>{octave}</sub>
  </>
)

/** Which note is heard and how far it's off, in figures and as a needle. */
function Readout({ reading, string, idle }: ReadoutProps) {
  // The meter also says 0 while nothing is heard, so only the missing needle and the idle text
  // tell that apart from a string that is exactly right.
  const cents = reading?.cents ?? 0
  // The figure gives the whole distance, while the meter and the needle stop at the strip's end:
  // −1000 cents is written out, but the meter reads −50 and the needle stands at 0%.
  return (
    <div data-in-tune={reading?.inTune}>
      <div role="status" className="tuner-readout">
        {reading && string ? (
          <>
            <span className="tuner-note">
              <NoteName {...string} />
            </span>
            {/* Cents never rest, so screen readers get them from the meter alone. */}
            <span aria-hidden className="tuner-cents">
              {centsLabel(cents)}
            </span>
            <span className="tuner-hint">{hint(reading)}</span>
          </>
        ) : (
          idle
        )}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a <meter> can hold nothing */}
      <div
        role="meter"
        aria-label="Cents off"
        aria-valuemin={-STRIP_CENTS}
        aria-valuemax={STRIP_CENTS}
        aria-valuenow={stripCents(cents)}
        className="tuner-strip"
      >
        {reading && <span className="tuner-needle" style={{ left: `${stripPercent(cents)}%` }} />}
      </div>
      <div aria-hidden className="tuner-scale">
        {[-STRIP_CENTS, 0, STRIP_CENTS].map((mark) => (
          <span key={mark}>{centsLabel(mark)}</span>
        ))}
      </div>
    </div>
  )
}

export function TunerPanel({ onClose }: { onClose: () => void }) {
  const { phase, reading, tuning, setTuning, locked, setLocked } = useTuner()
  // Both reading.string and locked are places in this list, so they mean something only together
  // with the current tuning.
  const { strings } = tuningById(tuning)

  // The button passes a new function each time it renders, so the effect below depends on this one
  // instead.
  const close = useStableCallback(onClose)
  useEffect(() => {
    const key = (event: KeyboardEvent) => {
      // A question on top of it comes first.
      if (event.key !== 'Escape' || event.defaultPrevented || document.querySelector(':modal')) return
      // Marks the key as used, for other listeners that look at defaultPrevented as this one does.
      event.preventDefault()
      close()
    }
    // On the document, so that Escape also works while the focus is outside the panel.
    document.addEventListener('keydown', key)
    return () => document.removeEventListener('keydown', key)
  }, [close])

  return (
    <div role="dialog" aria-label="Tuner" data-help="notebook-top-bar/tuner" className="tuner-panel">
      <header className="flex items-center justify-between">
        <h2 className="font-semibold">Tuner</h2>
        <NotebookButton size="icon" aria-label="Close the tuner" onClick={close}>
          <X aria-hidden size={16} />
        </NotebookButton>
      </header>
      <div role="radiogroup" aria-label="Tuning" className="tunings">
        {TUNINGS.map(({ id, name }) => (
          <label key={id}>
            <input type="radio" name="tuning" checked={id === tuning} onChange={() => setTuning(id)} />
            {name}
          </label>
        ))}
      </div>
      {phase === 'needs-microphone' || phase === 'needs-input' ? (
        <MicrophoneStep need={phase} text={NEEDS[phase]} />
      ) : (
        <Readout
          reading={reading}
          string={reading ? strings[reading.string] : undefined}
          idle={phase === 'starting' ? 'Opening the microphone…' : 'Play a string'}
        />
      )}
      <fieldset aria-label="Strings, low to high" className="tuner-strings">
        {strings.map((string, at) => {
          // Also the React key, so no two strings of a tuning may share both note and octave.
          const name = `${string.note}${string.octave}`
          const isLocked = at === locked
          // Without a reading this compares with undefined and marks no string. Where it's true
          // there is a reading, which is why inTune can be read below without a check.
          const isHeard = at === reading?.string
          return (
            <NotebookButton
              key={name}
              variant="tool"
              aria-label={name}
              aria-pressed={isLocked}
              title={isLocked ? 'Back to finding the string' : `Tune the ${name} string`}
              data-heard={isHeard}
              data-in-tune={isHeard && reading.inTune}
              onClick={() => setLocked(isLocked ? null : at)}
            >
              <NoteName {...string} />
            </NotebookButton>
          )
        })}
      </fieldset>
    </div>
  )
}
