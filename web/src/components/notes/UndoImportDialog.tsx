/*
 * Asks how an import is to be undone and hands the answer to its parent, which does the work and
 * closes the dialog. Keeping the changed tracks takes one press, which calls onUndo(false).
 * Removing them as well takes two: the first sets isSure, which changes the question, and the
 * second calls onUndo(true). undoQuestion supplies the wording, and a button without a label is
 * left out.
 */
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import type { ImportBatchChanges } from '#shared/notesImport.ts'
import { isSecondPress } from '../../lib/secondPress.ts'
import { Button } from '../controls/Button.tsx'
import { DialogFrame } from '../controls/DialogFrame.tsx'
import { undoQuestion, undoWarning } from './notesImport.ts'

interface UndoImportDialogProps {
  changes: ImportBatchChanges
  /**
   * While this is true the dialog has no close handler and all its buttons are busy.
   */
  isBusy: boolean
  /**
   * False leaves the tracks that were changed since the import; true asks for them to go too.
   */
  onUndo: (removeChanged: boolean) => void
  onClose: () => void
}

/** A key that is held down a little too long has answered one question, not the next as well. */
const answerOnce = (event: KeyboardEvent) => {
  // A held Enter clicks a focused button again with each repeated keydown, and cancelling the
  // event stops that click. Space needs no such care, since it clicks when the key is released.
  if (event.repeat && event.key === 'Enter') event.preventDefault()
}

/** Asks before an import is taken back, and twice before what the user has changed since goes with it. */
export function UndoImportDialog({ changes, isBusy, onUndo, onClose }: UndoImportDialogProps) {
  const id = useId()
  const main = useRef<HTMLButtonElement>(null)
  // Nothing sets this back to false: after the first yes, the only way to the first question is to
  // open the dialog anew.
  const [isSure, setSure] = useState(false)
  const { title, removeAll, removeUnchanged } = undoQuestion(changes, isSure)
  // Focus goes to the milder answer, once, when the dialog opens. Where that button is left out
  // the ref is null and nothing is focused here.
  useEffect(() => main.current?.focus(), [])

  return (
    <DialogFrame
      role="alertdialog"
      aria-labelledby={`${id}title`}
      aria-describedby={`${id}body`}
      onClose={isBusy ? null : onClose}
    >
      <div className="grid gap-2 p-4">
        <h2 id={`${id}title`} className="font-semibold">
          {title}
        </h2>
        {!isSure && changes.changed.length > 0 && (
          <ul className="max-h-40 overflow-y-auto wrap-anywhere">
            {changes.changed.map((track) => (
              <li key={track.sourceId}>
                {track.title}: {track.changes.join(', ')}
              </li>
            ))}
          </ul>
        )}
        <p id={`${id}body`} className="text-soft">
          {undoWarning(changes)}
        </p>
        <div className="mt-2 flex flex-wrap justify-end gap-2">
          <Button busy={isBusy} onClick={onClose}>
            Cancel
          </Button>
          {removeAll && (
            <Button
              look={isSure ? 'danger' : 'plain'}
              busy={isBusy}
              onKeyDown={answerOnce}
              onClick={(event) => {
                // A double click has asked once.
                if (isSecondPress(event)) return
                // Both steps share one button, so what a press means depends on the isSure of the
                // render it was made in.
                if (isSure) onUndo(true)
                else setSure(true)
              }}
            >
              {removeAll}
            </Button>
          )}
          {removeUnchanged && (
            <Button
              ref={main}
              look="main"
              busy={isBusy}
              onKeyDown={answerOnce}
              onClick={(event) => !isSecondPress(event) && onUndo(false)}
            >
              {removeUnchanged}
            </Button>
          )}
        </div>
      </div>
    </DialogFrame>
  )
}
