/*
 * Shows a pill button while the shared analyze run is going, and nothing otherwise. A press only
 * sends an event on the window; whoever listens for it does the showing.
 */
import { runChipLabel } from '../../data/analyzeRunWords.ts'
import { PROCESS_LIBRARY_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { mergeClassNames } from '../../lib/classNames.ts'
import { useSharedAnalyzeRun } from '../../state/analyzeRun.tsx'

/** Says that the library is being processed, and leads to where that can be held. */
export function RunChip() {
  const { analyzing, state, progress } = useSharedAnalyzeRun()
  // Analyzing covers more than the state 'running': in another state the chip stays, but its dot
  // stops pulsing.
  if (!analyzing) return null
  return (
    <button
      type="button"
      title="Show Process Library"
      className="flex h-7 items-center gap-2 rounded-full border border-line px-3 text-small"
      onClick={() => sayOnWindow(PROCESS_LIBRARY_EVENT)}
    >
      <span
        aria-hidden
        className={mergeClassNames(
          'size-2 rounded-full bg-accent',
          state === 'running' && 'animate-pulse motion-reduce:animate-none',
        )}
      />
      <span role="status">{runChipLabel(state, progress)}</span>
    </button>
  )
}
