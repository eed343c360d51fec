import { memo as memoised, useLayoutEffect, useRef } from 'react'
import { DecisionButtons } from './DecisionButtons.tsx'
import { longDate, timeOfDay } from './memoDates.ts'
import type { Memo } from './memos.ts'
import { QuietToggle } from './QuietToggle.tsx'
import { TakesList } from './TakesList.tsx'
import { TrackTags } from './TrackTags.tsx'
import { TrackTitle } from './TrackTitle.tsx'
import { TrackWords } from './TrackWords.tsx'

interface TrackPanelProps {
  memo: Memo | null
  quiet: boolean
  onQuiet: () => void
}

/** Everything about the open track. */
export const TrackPanel = memoised(function TrackPanel({ memo, quiet, onQuiet }: TrackPanelProps) {
  const panel = useRef<HTMLElement>(null)
  const id = memo?.id
  // biome-ignore lint/correctness/useExhaustiveDependencies: another track begins at its top
  useLayoutEffect(() => void panel.current?.scrollTo({ top: 0 }), [id])

  return (
    <main ref={panel} aria-label="Track" data-help="notebook-track" className="track-panel">
      <QuietToggle quiet={quiet} onToggle={onQuiet} />
      {memo && <OpenTrack memo={memo} />}
    </main>
  )
})

function OpenTrack({ memo }: { memo: Memo }) {
  const { id, recording, day } = memo
  const time = timeOfDay(recording.recordedAt)
  return (
    <article className="track">
      <header>
        <p className="text-small text-faint">
          Recorded {longDate(day)}
          {time && ` | ${time}`}
        </p>
        <TrackTitle key={id} id={id} title={recording.title} />
      </header>
      <div className="flex flex-wrap items-start gap-x-4 gap-y-2">
        <DecisionButtons memo={memo} />
        <TrackTags recording={recording} />
      </div>
      <TakesList recordingId={id} />
      <TrackWords recording={recording} />
    </article>
  )
}
