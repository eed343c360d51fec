/*
 * Puts the import of lyrics together on one panel: the search, the list to choose from, the
 * progress, the outcome and the recent imports with their undo. The state lives in two hooks, one
 * for finding and importing, one for the batches and the question before an undo. The second is
 * handed the first one's tell and whether an import is running. What is shown follows from that
 * state: a review gives way to the progress line during an import, and a question opens the
 * dialog.
 */
import { useEffect } from 'react'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { Button } from '../controls/Button.tsx'
import { ImportReview } from './ImportReview.tsx'
import { batchLine } from './notesImport.ts'
import { Outcome } from './Outcome.tsx'
import { TextButton } from './TextButton.tsx'
import { UndoImportDialog } from './UndoImportDialog.tsx'
import { useNotesImport } from './useNotesImport.ts'
import { useRecentImports } from './useRecentImports.ts'

/** Lyrics from Apple Notes as tracks without a recording, and the way back. Each higher `reviewRequest` finds them anew. */
export function NotesLyricsImport({ reviewRequest = 0 }: { reviewRequest?: number }) {
  const found = useNotesImport()
  const { review, isFinding, find, progress, message } = found
  const imports = useRecentImports(found.tell, progress !== null)
  const isBusy = isFinding || progress !== null

  // This is a dependency of the effect below, so it must keep its identity: a new function on each
  // render would start a search each time. A request that comes while a search or import is
  // running is dropped, not put off.
  const findAsked = useStableCallback(() => {
    if (!isBusy) void find()
  })
  // With 0, opening the panel searches for nothing; a panel that opens with 1 searches at once.
  // Going from 1 to 2 searches again, while a render with the same number doesn't.
  useEffect(() => {
    if (reviewRequest > 0) findAsked()
  }, [reviewRequest, findAsked])

  // A batch can be undone while no import is running, if it hasn't been undone before and still
  // has live tracks. Stop is offered only when more than one step is needed: with steps of 50 it
  // is there for 120 notes, but not for 50.
  const { batches, question } = imports
  return (
    <div data-help="settings-sync/find-lyrics-in-notes" className="grid grid-cols-1 gap-2">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <Button busy={isBusy} onClick={() => void find()}>
          Find lyrics in Notes
        </Button>
        <p className="min-w-60 flex-1 text-small text-soft">
          Import notes that look like lyrics as text-only tracks. Nothing in Notes is changed.
        </p>
      </div>
      {review && !progress && (
        <ImportReview
          review={review}
          isFinding={isFinding}
          onChange={found.changeReview}
          onFindAll={() => void find({ all: true })}
          onImport={() => void found.importTicked(review)}
          onClose={found.closeReview}
        />
      )}
      {progress && (
        <div className="flex items-center gap-3">
          <p role="status">
            Importing… {progress.done} of {progress.total}
          </p>
          {review && progress.total > review.step && <Button onClick={found.stop}>Stop</Button>}
        </div>
      )}
      <Outcome text={message?.text ?? null} isError={message?.isError ?? false} />
      {batches.length > 0 && (
        <ul
          aria-label="Recent imports"
          data-help="settings-sync/undo-import"
          className="text-small text-soft"
        >
          {batches.map((batch) => (
            <li key={batch.batchId} className="flex min-h-7 items-center gap-3">
              {batchLine(batch)}
              {!progress && !batch.undoneAt && batch.live > 0 && (
                <TextButton onClick={() => void imports.ask(batch.batchId)}>Undo import</TextButton>
              )}
            </li>
          ))}
        </ul>
      )}
      {question && (
        <UndoImportDialog
          changes={question.changes}
          isBusy={imports.isUndoing}
          onUndo={(removeChanged) => void imports.undo(question.batchId, removeChanged)}
          onClose={imports.close}
        />
      )}
    </div>
  )
}
