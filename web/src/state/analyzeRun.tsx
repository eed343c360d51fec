import { createContext, type ReactNode, useContext, useEffect, useState, useSyncExternalStore } from 'react'
import { runProgressFraction, runProgressLabel } from '../data/analyzeRunWords.ts'
import { usePoll } from '../lib/usePoll.ts'
import { useLibrary } from './library.tsx'
import { RunFollower } from './runFollower.ts'

const RUN_STATUS_POLL_MS = 1000

const RunContext = createContext<RunFollower | null>(null)

/** Follows the run for the whole window, so that all that show it ask only once. */
export function AnalyzeRunProvider({ children }: { children: ReactNode }) {
  const { state, refresh } = useLibrary()
  const [run] = useState(() => new RunFollower(() => void refresh({ force: true })))
  const { analyzing } = useSyncExternalStore(run.shown.subscribe, run.shown.get)
  // Also on each way to Settings, where the user looks for it: setup begins one that nobody here has asked for.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => void run.takeUp(), [run, state.viewMode])
  usePoll(run.look, RUN_STATUS_POLL_MS, analyzing)
  return <RunContext value={run}>{children}</RunContext>
}

/** The run over the library, and the way to begin, hold and end it. */
export function useSharedAnalyzeRun() {
  const run = useContext(RunContext)
  if (!run) throw new Error('useSharedAnalyzeRun must be used inside AnalyzeRunProvider')
  const shown = useSyncExternalStore(run.shown.subscribe, run.shown.get)
  const { start, togglePause, cancel } = run
  return {
    ...shown,
    label: runProgressLabel(shown.state, shown.progress),
    fraction: runProgressFraction(shown.progress),
    start,
    togglePause,
    cancel,
  }
}
