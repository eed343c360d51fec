/*
 * Shows one track's place in the shared run of re-processing: its step, its wait or its error. An
 * error shows only once the track is no longer being processed.
 */
import type { ProcessPhase } from '#shared/processing.ts'
import { isReprocessing, useReprocessing } from '../../state/reprocess.ts'

const DOING: Record<ProcessPhase, string> = {
  classifying: 'Listening',
  preparing: 'Preparing the sound',
  transcribing: 'Writing down the words',
  titling: 'Finding a title',
  done: 'Done',
  error: 'Stopped',
}

/** How far a track is that is processed anew, or why it wasn't. */
export function ReprocessingLine({ id }: { id: string }) {
  const work = useReprocessing()
  const error = work.errors.get(id)
  if (!isReprocessing(id, work)) {
    return error ? (
      <p role="alert" className="player-note">
        {error}
      </p>
    ) : null
  }
  // The step belongs to the track at index done alone. With ids a, b, c and done 1, b shows it and
  // c waits.
  const step = work.ids[work.done] === id ? work.step : null
  return (
    <div role="status" className="player-note">
      {step ? `${DOING[step.phase]}…` : 'Waiting to be processed…'}
      <progress aria-label="Processed" max={100} value={step?.percent ?? 0} />
    </div>
  )
}
