import { RefreshCw, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useSyncProgress } from '../state/syncProgress.ts'
import { NotebookButton } from './controls/NotebookButton.tsx'
import { SyncMeter } from './controls/SyncMeter.tsx'

/** Most passes are over sooner, and nobody needs to hear of them. */
const SHOWN_AFTER_MS = 3000

/** Tells of a long exchange with the phone, until the user has seen enough of it. */
export function SyncBanner() {
  const { startedAtMs, label, detail, fraction } = useSyncProgress()
  /** The passes that run long, and that the user sent away, by their start. */
  const [long, setLong] = useState<number | null>(null)
  const [dismissed, setDismissed] = useState<number | null>(null)

  useEffect(() => {
    if (startedAtMs === null) return
    const timer = setTimeout(() => setLong(startedAtMs), startedAtMs + SHOWN_AFTER_MS - Date.now())
    return () => clearTimeout(timer)
  }, [startedAtMs])

  if (startedAtMs === null || startedAtMs !== long || startedAtMs === dismissed) return null
  return (
    <div className="flex shrink-0 items-center gap-2 border-b border-line bg-accent-ground px-3 py-1">
      <RefreshCw aria-hidden className="size-4 shrink-0 text-soft" />
      <div className="min-w-0 flex-1">
        <p role="status" className="truncate">
          Syncing your iPhone recordings
          {label && ` — ${label}`}
          {detail && ` · ${detail}`}{' '}
          <span className="text-soft">· Recordings appear as they arrive; you can keep working.</span>
        </p>
        <SyncMeter fraction={fraction} />
      </div>
      <NotebookButton
        size="icon"
        tip={false}
        aria-label="Dismiss sync banner"
        onClick={() => setDismissed(startedAtMs)}
      >
        <X aria-hidden size={16} />
      </NotebookButton>
    </div>
  )
}
