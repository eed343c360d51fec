/*
 * Shows a run over the user's takes as a count, a bar, a table of titles and four counters.
 * useFirstUseShow supplies the run and the pacing of the titles; the same object goes to the log,
 * and showRows turns the pacing into rows. Everything drawn follows from that object, and the step
 * keeps no state of its own. onReady is told when the run finishes or fails, or after fifteen
 * seconds if that comes first.
 */
import { Check } from 'lucide-react'
import { useEffect } from 'react'
import { logShowEvent } from '../../data/api/setup.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { useSetupText } from '../../state/setupWordsInForce.ts'
import { Button } from '../controls/Button.tsx'
import { ProgressBar } from '../controls/ProgressBar.tsx'
import { displayedTake, showRows } from './showPacing.ts'
import { TitlesTable } from './TitlesTable.tsx'
import { type FirstUseShowProps, useFirstUseShow } from './useFirstUseShow.ts'
import { useShowLog } from './useShowLog.ts'

/** Nobody has to see it to the end. */
const READY_AFTER_MS = 15_000

/**
 * Each name is a key both of run.counts and of the words for this step, and as const lets the
 * compiler check the two lookups.
 */
const COUNTERS = ['songs', 'spokenIdeas', 'instrumentals', 'lyricsFound'] as const

interface ShowStepProps extends FirstUseShowProps {
  /** Setup may be finished now. */
  onReady: () => void
  onContinue: () => void
}

/** The user watches their own takes get names, one after another. */
export function ShowStep({ onReady, onContinue, ...begun }: ShowStepProps) {
  const text = useSetupText()
  const show = useFirstUseShow(begun)
  const { run, pacing, isTitleRead, isFinished, hasFailed, okRequired } = show
  useShowLog(show)

  const tellReady = useStableCallback(onReady)
  // Counts from when the step is opened, not from the start of the run.
  useEffect(() => {
    const timer = setTimeout(tellReady, READY_AFTER_MS)
    return () => clearTimeout(timer)
  }, [tellReady])
  // Can call onReady again after the timer has done so, so the receiver must bear being told
  // twice.
  useEffect(() => {
    if (isFinished || hasFailed) tellReady()
  }, [tellReady, isFinished, hasFailed])

  // Before there is a run this is 0, which hides the count and leaves the bar empty.
  const total = run?.takesTotal ?? 0
  // Held at the total, so that 3 done of 2 reads as 2 of 2.
  const done = Math.min(run?.takesDone ?? 0, total)
  const rows = showRows(pacing, isFinished || hasFailed)
  // False when there are no rows or none but untitled ones; then the sentence about named takes is
  // left out at the end.
  const isAnyNamed = rows.some(({ state }) => state !== 'untitled')
  // A run may end without a take that it could work on.
  const waiting = hasFailed ? 'failedShort' : isFinished ? 'nothing' : 'warming'

  // The take is read and logged before acknowledge, since that call may move the pacing on to
  // another one.
  function clickOk() {
    const take = displayedTake(pacing)
    logShowEvent('show.ok_clicked', { sourceId: take?.sourceId, newTitle: take?.title ?? '' })
    show.acknowledge()
  }

  // The status element stays in the page while empty, because screen readers announce what changes
  // inside a live region they already know. The button at the bottom turns invisible instead of
  // being removed, so it keeps its room. In the counters the label comes before the number for
  // readers, and flex-col-reverse puts the number on top.
  return (
    <>
      <div className="flex items-baseline justify-between gap-4">
        <h2 className="text-words font-semibold">{text('show', 'heading')}</h2>
        {total > 0 && <p className="text-soft">{text('show', 'count', { done, total })}</p>}
      </div>
      <ProgressBar label={text('show', 'progressAria')} value={done} max={total} />
      <TitlesTable rows={rows} progress={run?.progress ?? null} waiting={text('show', waiting)} />

      {/* As high when it's empty, so that nothing below moves at the end. */}
      <div className="mt-3 min-h-12">
        {okRequired && isTitleRead && !pacing.okGiven && !isFinished && (
          <Button onClick={clickOk}>{text('show', 'ok')}</Button>
        )}
        <div role="status">
          {isFinished && (
            <>
              <p className="flex items-center gap-2 text-words font-semibold">
                <Check aria-hidden className="size-4 text-accent" />
                {text('show', 'finished')}
              </p>
              {isAnyNamed && <p className="text-soft">{text('show', 'finishedText')}</p>}
            </>
          )}
        </div>
      </div>

      <dl className="mt-3 grid grid-cols-4 gap-2">
        {COUNTERS.map((kind) => (
          <div key={kind} className="flex flex-col-reverse">
            <dt className="text-small text-soft">{text('show', kind)}</dt>
            <dd className="text-title font-semibold">{run?.counts[kind] ?? 0}</dd>
          </div>
        ))}
      </dl>

      {hasFailed && (
        <p role="alert" className="mt-4 font-medium">
          {text('show', 'failed')}
        </p>
      )}
      <button
        type="button"
        className={`nb-btn -ml-2 mt-4 px-2 ${isFinished ? 'invisible' : ''}`}
        onClick={onContinue}
      >
        {text('show', 'keepWorking')}
      </button>
    </>
  )
}
