import { useEffect, useReducer, useRef, useState } from 'react'
import type { AnalyzeRunSnapshot } from '#shared/analyzeRun.ts'
import { fetchAnalyzeStatus, startFirstUseRun } from '../../data/api/analyze.ts'
import { fetchStartup } from '../../data/api/startup.ts'
import { usePoll } from '../../lib/usePoll.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import {
  advancePacing,
  emptyPacing,
  giveOk,
  isOurRun,
  observeRun,
  pacingSettled,
  runWorkDone,
  type ShowPacing,
  titleHoldElapsed,
} from './showPacing.ts'

const STATUS_POLL_MS = 1000
const PACING_TICK_MS = 100

interface Show {
  run: AnalyzeRunSnapshot | null
  pacing: ShowPacing
  /** The title on screen has had its time. */
  isTitleRead: boolean
  isFinished: boolean
}

const NOTHING_SHOWN: Show = { run: null, pacing: emptyPacing, isTitleRead: false, isFinished: false }

interface Moment {
  now: number
  okRequired: boolean
  /** What the server has just told, if it has. */
  run?: AnalyzeRunSnapshot
  okClicked?: boolean
}

/** The very same show where nothing has changed, so that most moments draw nothing. */
function showAt(show: Show, { now, okRequired, run, okClicked }: Moment): Show {
  const known = run ?? show.run
  const observed = run ? observeRun(show.pacing, run, now) : show.pacing
  const pacing = advancePacing(okClicked ? giveOk(observed) : observed, now, okRequired)
  const isTitleRead = titleHoldElapsed(pacing, now)
  const isFinished =
    known !== null && known.state !== 'failed' && runWorkDone(known) && pacingSettled(pacing, now, okRequired)
  const isSame =
    known === show.run &&
    pacing === show.pacing &&
    isTitleRead === show.isTitleRead &&
    isFinished === show.isFinished
  return isSame ? show : { run: known, pacing, isTitleRead, isFinished }
}

export interface FirstUseShowProps {
  /** A run was asked for on an earlier visit to the step. */
  started: boolean
  onStarted: () => void
}

/** Starts the run over the first takes, unless it was started before, and follows it at a pace that can be read. */
export function useFirstUseShow({ started, onStarted }: FirstUseShowProps) {
  const [show, move] = useReducer(showAt, NOTHING_SHOWN)
  const [okRequired, setOkRequired] = useState(false)
  const [hasNoRun, setHasNoRun] = useState(false)
  const hasBegun = useRef(started)
  const askedAt = useRef<number | null>(null)

  const begin = useStableCallback(async () => {
    if (hasBegun.current) return
    hasBegun.current = true
    askedAt.current = Date.now()
    onStarted()
    try {
      await startFirstUseRun()
    } catch (error) {
      // The connection may have broken off, or a run was going already: the page was loaded anew, and shows that one.
      const run = await fetchAnalyzeStatus().catch(() => null)
      if (run?.kind === 'first-use' && run.state !== 'failed') {
        askedAt.current = null
        return
      }
      console.error('First-use run failed to start', error)
      setHasNoRun(true)
    }
  })
  useEffect(() => {
    fetchStartup().then(
      ({ showTest }) => setOkRequired(showTest === true),
      () => {}, // Then it's no test.
    )
    void begin()
  }, [begin])

  usePoll(async () => {
    const run = await fetchAnalyzeStatus()
    if (run?.kind !== 'first-use' || !isOurRun(run.startedAt, askedAt.current)) return
    // A Mac that slept may have missed it for a moment.
    setHasNoRun(false)
    move({ run, now: Date.now(), okRequired })
  }, STATUS_POLL_MS)

  const tick = useStableCallback(() => move({ now: Date.now(), okRequired }))
  useEffect(() => {
    const timer = setInterval(tick, PACING_TICK_MS)
    return () => clearInterval(timer)
  }, [tick])

  return {
    ...show,
    hasFailed: hasNoRun || show.run?.state === 'failed',
    okRequired,
    acknowledge: () => move({ now: Date.now(), okRequired, okClicked: true }),
  }
}
