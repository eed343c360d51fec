import { useEffect, useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import { type LyricsExportStatus, NO_LYRICS_EXPORT } from '#shared/notesExport.ts'
import { fetchLyricsExport, requestLyricsExport } from '../../data/api/appleNotes.ts'
import { isSecondPress } from '../../lib/secondPress.ts'
import { usePoll } from '../../lib/usePoll.ts'
import { Button } from '../controls/Button.tsx'
import { lyricsExportLine } from './lyricsExport.ts'
import { Outcome } from './Outcome.tsx'

const LYRICS_EXPORT_POLL_MS = 1000

/** An export runs whose end nobody has seen yet: Settings may be left before. */
let isAwaited = false

/** Writes the words of all tracks into Notes. The server goes on with it whatever the window shows. */
export function LyricsExportPanel() {
  const [status, setStatus] = useState<LyricsExportStatus | null>(null)
  const isRunning = status?.state === 'running'
  useEffect(() => {
    fetchLyricsExport().then(
      (found) => (found.state === 'running' || isAwaited) && setStatus((now) => now ?? found),
      () => {},
    )
  }, [])
  useEffect(() => {
    if (status) isAwaited = status.state === 'running'
  }, [status])
  usePoll(async () => setStatus(await fetchLyricsExport()), LYRICS_EXPORT_POLL_MS, isRunning)

  const start = () =>
    requestLyricsExport().then(setStatus, (reason) =>
      setStatus({ ...NO_LYRICS_EXPORT, state: 'failed', error: errorMessage(reason) }),
    )

  return (
    <div
      data-help="settings-sync/export-all-lyrics-to-apple-notes"
      className="mt-1 grid justify-items-start gap-1"
    >
      <Button
        busy={isRunning}
        // It comes up under the pointer where the notes to import were chosen.
        onClick={(event) => !isSecondPress(event) && void start()}
      >
        Export all lyrics to Apple Notes
      </Button>
      <Outcome text={lyricsExportLine(status)} isError={status?.state === 'failed'} />
    </div>
  )
}
