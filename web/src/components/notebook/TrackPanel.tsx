/*
 * Shows the open track from its title down to its linked notes, in a panel that scrolls.
 * TrackPanel looks after the scroll position and the quiet toggle, and stands without a track when
 * memo is null. OpenTrack lays out the parts and hands the recording to each. Its keys decide
 * which parts start afresh when the track changes.
 */
import { Plus } from 'lucide-react'
import { Fragment, memo as memoised, useLayoutEffect, useRef } from 'react'
import { BETA_SCOPE } from '../../data/betaScope.ts'
import { trackKey } from '../../data/trackKey.ts'
import { requestNewRecording } from '../../state/newRecordingLatch.ts'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { LinkedNotes } from '../notes/LinkedNotes.tsx'
import { EffectsPopover } from '../player/EffectsPopover.tsx'
import { DecisionButtons } from './DecisionButtons.tsx'
import { longDate, timeOfDay } from './memoDates.ts'
import type { Memo } from './memos.ts'
import { NotebookPlayer } from './NotebookPlayer.tsx'
import { QuietToggle } from './QuietToggle.tsx'
import { TakesList } from './TakesList.tsx'
import { TrackRecorder } from './TrackRecorder.tsx'
import { TrackTags } from './TrackTags.tsx'
import { TrackTitle } from './TrackTitle.tsx'
import { TrackWords } from './TrackWords.tsx'
import { useRepeat } from './useRepeat.ts'

interface TrackPanelProps extends Omit<OpenTrackProps, 'memo'> {
  memo: Memo | null
  quiet: boolean
  onQuiet: () => void
}

/** How far down the last track was read. It outlives the screen: whoever comes back from Settings reads on. */
let lastPlace = { trackId: '', top: 0 }

/**
 * Renders again only when a prop changes, so a parent that passes a new callback each time would
 * undo the memo.
 */
export const TrackPanel = memoised(function TrackPanel({ memo, quiet, onQuiet, ...track }: TrackPanelProps) {
  const panel = useRef<HTMLElement>(null)
  const trackId = memo ? trackKey(memo.recording) : ''
  // Runs before the browser paints, so the track isn't seen at the wrong place first.
  useLayoutEffect(() => {
    const track = panel.current
    // Another track begins at its top.
    track?.scrollTo({ top: lastPlace.trackId === trackId ? lastPlace.top : 0 })
    return () => {
      // The cleanup runs before the next track's effect. Going from A at 300 to B stores A, which
      // isn't B, so B starts at 0; closing the panel at A and coming back finds A and scrolls to
      // 300. Only one place is kept, so A, B, A starts A at the top.
      lastPlace = { trackId, top: track?.scrollTop ?? 0 }
    }
  }, [trackId])

  return (
    <main ref={panel} aria-label="Track" data-help="notebook-track" className="track-panel">
      <QuietToggle quiet={quiet} onToggle={onQuiet} />
      {memo && <OpenTrack memo={memo} {...track} />}
    </main>
  )
})

interface OpenTrackProps {
  memo: Memo
  /** On the way from one track to another. */
  arrival: 'out' | 'in' | null
  repeats: boolean
  onRepeat: (repeats: boolean) => void
  onTrackMade: (id: string) => void
}

/** Everything about the open track. */
function OpenTrack({ memo, arrival, repeats, onRepeat, onTrackMade }: OpenTrackProps) {
  const { id, recording, day } = memo
  // When a recording takes the place of a words-only track, the id changes but this key stays. The
  // player, keyed by id, is then made anew, while the title and the words keep what is being typed
  // in them.
  const trackId = trackKey(recording)
  const time = timeOfDay(recording.recordedAt)
  useRepeat(recording, repeats)
  // Built once here, because it stands either inside the effects popover or alone.
  const player = (
    <NotebookPlayer
      key={id}
      recording={recording}
      repeats={repeats}
      onToggleRepeat={() => onRepeat(!repeats)}
      onClipMade={onTrackMade}
    />
  )
  return (
    <article className="track" data-arrival={arrival}>
      <header>
        <p className="flex min-h-7 items-center gap-2 text-small text-faint">
          Recorded {longDate(day)}
          {time && ` | ${time}`}
          <NotebookButton variant="chip" onClick={requestNewRecording}>
            <Plus aria-hidden /> Add New
          </NotebookButton>
        </p>
        <TrackTitle key={trackId} id={id} title={recording.title} />
      </header>
      {BETA_SCOPE.trackEffects ? <EffectsPopover recordingId={id}>{player}</EffectsPopover> : player}
      <div className="flex flex-wrap items-start gap-x-4 gap-y-2">
        <DecisionButtons memo={memo} />
        <TrackTags recording={recording} />
      </div>
      <Fragment key={trackId}>
        <TrackRecorder recording={recording} />
        <TakesList recording={recording} />
        <TrackWords recording={recording} />
        <LinkedNotes recordingId={id} />
      </Fragment>
    </article>
  )
}
