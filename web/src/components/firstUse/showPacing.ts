import type { AnalyzeRunLedgerEntry, AnalyzeRunSnapshot, TakeOutcome } from '#shared/analyzeRun.ts'
import { takeDisplayName } from '../../data/takeDisplayName.ts'

/** A take holds the screen at least so long. */
export const TAKE_HOLD_MS = 1000
/** So long it stays from when its title lands: that is the moment to be read. */
export const TITLE_HOLD_MS = 2000

/** One take as the show knows it: what it was called, and what it's called now. */
export interface ShowFrame extends Partial<TakeOutcome> {
  sourceId: string
  name: string
  title: string | null
}

/** The run is faster than anyone reads, so its takes wait here until they have had their turn. */
export interface ShowPacing {
  /** All that has been on screen. The last one is there now. */
  rows: readonly ShowFrame[]
  pending: readonly ShowFrame[]
  shownAt: number
  titledAt: number
  /** The title on screen was acknowledged, where the show waits for that. */
  okGiven: boolean
}

export const emptyPacing: ShowPacing = { rows: [], pending: [], shownAt: 0, titledAt: 0, okGiven: false }

export const displayedTake = ({ rows }: ShowPacing) => rows.at(-1)

/** A later report may know nothing of the title, while the take goes from one step to the next. */
const withTitle = (frame: ShowFrame, title: string | null) =>
  title === null || title === frame.title ? frame : { ...frame, title }

/** The take that the run is at, or has finished. */
export function observeTake(pacing: ShowPacing, take: ShowFrame, now: number): ShowPacing {
  const { rows, pending } = pacing
  const isTake = ({ sourceId }: ShowFrame) => sourceId === take.sourceId

  const displayed = displayedTake(pacing)
  if (displayed && isTake(displayed)) {
    const frame = withTitle(displayed, take.title)
    if (frame === displayed) return pacing
    const titled = { ...pacing, rows: rows.with(-1, frame) }
    return displayed.title === null ? { ...titled, titledAt: now, okGiven: false } : titled
  }
  // Its title has had its moment.
  if (rows.some((row) => isTake(row) && row.title !== null)) return pacing

  const place = pending.findIndex(isTake)
  const waiting = pending[place]
  if (!waiting) return { ...pacing, pending: [...pending, take] }
  const frame = withTitle(waiting, take.title)
  return frame === waiting ? pacing : { ...pacing, pending: pending.with(place, frame) }
}

const frameOf = ({ sourceId, takeName, title, newTitle }: Omit<AnalyzeRunLedgerEntry, 'at'>): ShowFrame => ({
  sourceId,
  name: takeName || takeDisplayName(title),
  title: newTitle || null,
})

/** A take may have left the screen before the run says how its work ended. */
export function observeOutcomes(pacing: ShowPacing, ledger: readonly AnalyzeRunLedgerEntry[]): ShowPacing {
  const ends = new Map(ledger.map((entry) => [entry.sourceId, entry]))
  let isNews = false
  const withOutcome = (frame: ShowFrame) => {
    const { outcome, kind = null } = ends.get(frame.sourceId) ?? {}
    if (!outcome || (outcome === frame.outcome && kind === frame.kind)) return frame
    isNews = true
    return { ...frame, outcome, kind }
  }
  const rows = pacing.rows.map(withOutcome)
  const pending = pacing.pending.map(withOutcome)
  return isNews ? { ...pacing, rows, pending } : pacing
}

/** The songs are still put together after the last take; nobody has to wait for that. */
export const runWorkDone = ({ active, progress: { phase } }: AnalyzeRunSnapshot) =>
  !active || phase === 'grouping' || phase === 'done'

/**
 * The finished takes: those with a title, and those that kept their names, if they weren't on screen yet. Once the run is
 * over, nobody waits for a title any more.
 */
function observeLedger(pacing: ShowPacing, run: AnalyzeRunSnapshot, now: number) {
  const isOver = runWorkDone(run)
  const wasShown = (id: string) => pacing.rows.some(({ sourceId }) => sourceId === id)
  return run.ledger
    .filter(
      ({ sourceId, newTitle, outcome }) =>
        newTitle || ((isOver || outcome === 'processed') && !wasShown(sourceId)),
    )
    .map(frameOf)
    .reduce((latest, take) => observeTake(latest, take, now), pacing)
}

/**
 * What one look at the run tells. The take in hand gives way milliseconds after its title has landed, so most titles are
 * seen among the finished takes alone; these come first.
 */
export function observeRun(pacing: ShowPacing, run: AnalyzeRunSnapshot, now: number) {
  const finished = observeOutcomes(observeLedger(pacing, run, now), run.ledger)
  const { phase, currentSourceId: sourceId, currentTakeName, currentTitle, currentNewTitle } = run.progress
  // All takes are listened to before the first gets its title: they'd go by without one, and come again with it.
  if (phase === 'analyzing') return finished
  // After its end the run still names its last take, which is among the finished ones by then.
  if (!sourceId || runWorkDone(run)) return finished
  const inHand = { sourceId, takeName: currentTakeName, title: currentTitle, newTitle: currentNewTitle }
  return observeTake(finished, frameOf(inHand), now)
}

export const titleHoldElapsed = (pacing: ShowPacing, now: number) =>
  Boolean(displayedTake(pacing)?.title) && now - pacing.titledAt >= TITLE_HOLD_MS

function holdsScreen(pacing: ShowPacing, now: number, okRequired: boolean) {
  const displayed = displayedTake(pacing)
  if (!displayed) return false
  if (now - pacing.shownAt < TAKE_HOLD_MS) return true
  return displayed.title !== null && (!titleHoldElapsed(pacing, now) || (okRequired && !pacing.okGiven))
}

/** The next take goes up once the one on screen has had its time. */
export function advancePacing(pacing: ShowPacing, now: number, okRequired = false): ShowPacing {
  const [next, ...pending] = pacing.pending
  if (!next || holdsScreen(pacing, now, okRequired)) return pacing
  return {
    rows: [...pacing.rows, next],
    pending,
    shownAt: now,
    titledAt: next.title === null ? 0 : now,
    okGiven: false,
  }
}

/** Every take had its time. */
export const pacingSettled = (pacing: ShowPacing, now: number, okRequired = false) =>
  pacing.pending.length === 0 && !holdsScreen(pacing, now, okRequired)

export const giveOk = (pacing: ShowPacing): ShowPacing => ({ ...pacing, okGiven: true })

export interface ShowRow {
  sourceId: string
  oldTitle: string
  newTitle: string | null
  state: 'titled' | 'working' | 'processed' | 'untitled'
  /** Of a processed row. */
  kind: string | null
}

/** Once the show is over, nothing is worked on any more. */
export function showRows({ rows }: ShowPacing, isOver = false): ShowRow[] {
  const stateOf = ({ title, outcome }: ShowFrame, isLast: boolean) => {
    if (title !== null) return 'titled'
    if (isLast && !isOver) return 'working'
    return outcome === 'processed' ? 'processed' : 'untitled'
  }
  return rows.map((frame, place) => {
    const { sourceId, name, title, kind } = frame
    const state = stateOf(frame, place === rows.length - 1)
    return {
      sourceId,
      oldTitle: name,
      newTitle: title,
      state,
      kind: state === 'processed' ? (kind ?? 'Processed') : null,
    }
  })
}

const OWN_RUN_SLACK_MS = 5000

/** Whether a run is the one that was asked for at this time, not one from before. Where nobody asked, any run is. */
export const isOurRun = (startedAt: string, askedAt: number | null) =>
  askedAt === null || Date.parse(startedAt) >= askedAt - OWN_RUN_SLACK_MS
