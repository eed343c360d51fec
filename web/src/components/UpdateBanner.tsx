/*
 * Asks every five minutes whether an update is ready, and shows its version with a button to
 * restart and one to dismiss. The dismissed version is kept twice: in state, which hides the bar
 * at once, and in storage, which is read when the component is mounted.
 */
import { RotateCw, X } from 'lucide-react'
import { useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { UpdateStatus } from '#shared/updateStatus.ts'
import { fetchUpdateStatus, restartToUpdate } from '../data/api/app.ts'
import { readStored, writeStored } from '../lib/storage.ts'
import { usePoll } from '../lib/usePoll.ts'
import { Button } from './controls/Button.tsx'
import { NotebookButton } from './controls/NotebookButton.tsx'
import { TurningIcon } from './controls/TurningIcon.tsx'

const ASK_EVERY_MS = 300_000
const DISMISSED_KEY = 'pellucrane.updateBanner.dismissedVersion'

/** Tells of an update that only needs a restart, until the user has seen enough of it. */
export function UpdateBanner() {
  const [status, setStatus] = useState<UpdateStatus | null>(null)
  const [dismissed, setDismissed] = useState(() => readStored(DISMISSED_KEY))
  const [isRestarting, setRestarting] = useState(false)
  const [error, setError] = useState<string | null>(null)

  usePoll(async () => {
    setStatus(await fetchUpdateStatus())
    // Reached only when the question was answered: a failed one throws before it and leaves status
    // and error as they were.
    setError(null)
  }, ASK_EVERY_MS)

  const version = status?.state === 'ready' ? status.availableVersion : null
  // Versions are compared for equality alone, so dismissing 2.1.0 doesn't hide 2.2.0.
  if (!version || version === dismissed) return null

  const restart = async () => {
    setRestarting(true)
    setError(null)
    try {
      await restartToUpdate()
    } catch (reason) {
      setError(errorMessage(reason))
      // Only a failure frees the button; after an accepted request it stays busy.
      setRestarting(false)
    }
  }
  const dismiss = () => {
    writeStored(DISMISSED_KEY, version)
    setDismissed(version)
  }

  return (
    <div className="flex shrink-0 flex-wrap items-center justify-center gap-2 border-b border-line bg-accent-ground px-3 py-1">
      <p role="status">Update ready ({version}) — Restart to update</p>
      <Button busy={isRestarting} onClick={restart}>
        <TurningIcon Icon={RotateCw} isTurning={isRestarting} />
        {isRestarting ? 'Restarting…' : 'Restart to update'}
      </Button>
      {error && <p role="alert">{error}</p>}
      <NotebookButton size="icon" tip={false} aria-label="Dismiss update banner" onClick={dismiss}>
        <X aria-hidden size={16} />
      </NotebookButton>
    </div>
  )
}
