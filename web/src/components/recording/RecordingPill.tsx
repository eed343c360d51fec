/*
 * Turns the recorder's state into one small button that shows only while a take is recorded or
 * saved. Its click asks where that recording belongs and then leads there, through the library's
 * dispatch for a track or through a latch for a blank one.
 */
import { elapsedClock } from '#shared/clock.ts'
import { helpIdFor } from '../../data/edition.ts'
import { useEdition } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { requestNewRecording } from '../../state/newRecordingLatch.ts'
import { recordingPillGoesTo } from './recordingOwner.ts'
import { useRecordingMeter, useTakeRecorder } from './TakeRecorderProvider.tsx'

/** Says away from the notebook that something is recorded, and leads back to its Stop. */
export function RecordingPill() {
  const { dispatch } = useLibrary()
  const recorder = useTakeRecorder()
  const { elapsedSeconds } = useRecordingMeter()
  const edition = useEdition()
  const { phase, kind, takeNumber } = recorder
  // The hooks stand above this return because React needs them in the same order at each render.
  if (phase !== 'recording' && phase !== 'saving') return null
  const take = takeNumber === null ? 'a take' : `Take ${takeNumber}`
  // A new recording is called that whatever its number; otherwise 2 gives “Take 2”, and null gives
  // “a take”.
  const subject = kind === 'new' ? 'a new recording' : take
  const go = () => {
    const place = recordingPillGoesTo(recorder)
    if (!place) return
    dispatch({ type: 'SET_VIEW_MODE', mode: 'studio' })
    if ('track' in place) dispatch({ type: 'SELECT_RECORDING', id: place.track })
    else requestNewRecording()
  }
  return (
    <button
      type="button"
      title="Go to the track being recorded"
      data-help={helpIdFor('settings-top-bar/recording-pill', edition)}
      className="flex h-7 items-center gap-2 rounded-full border border-line px-3 text-small"
      onClick={go}
    >
      <span aria-hidden className="size-2 rounded-full bg-recording" />
      <span role="status">
        {phase === 'saving' ? (
          `Saving ${subject}`
        ) : (
          <>
            Recording {subject} · <span role="timer">{elapsedClock(elapsedSeconds)}</span>
          </>
        )}
      </span>
    </button>
  )
}
