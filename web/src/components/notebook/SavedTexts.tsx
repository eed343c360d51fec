/*
 * Lists the saved copies of a track's text, each with its own buttons to show, copy and restore.
 * Which copy is open and which was copied last is kept here by number, one for the whole list.
 * Restoring first saves the running edit, then sends the request, and puts the answer into the
 * library.
 */
import { FileText } from 'lucide-react'
import { useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import { restoreSavedText, type SavedText } from '../../data/api/savedTexts.ts'
import { dateKeyFromIso } from '../../data/dateKey.ts'
import { trackKey } from '../../data/trackKey.ts'
import type { UiRecording } from '../../data/types.ts'
import { copyTextInPage } from '../../lib/copyTextInPage.ts'
import { useLibrary } from '../../state/library.tsx'
import { transcriptAction } from '../../state/transcriptAction.ts'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { longDate } from './memoDates.ts'
import { saveEdit } from './words/openEdits.ts'

const nameOf = ({ n }: SavedText) => `Original text ${n}`

interface SavedTextsProps {
  recording: UiRecording
  texts: readonly SavedText[]
}

/** The copies of a track's earlier words, to read, to copy and to put back. */
export function SavedTexts({ recording, texts }: SavedTextsProps) {
  const library = useLibrary()
  const recordingId = recording.id
  // Only one copy is open at a time. With 2 open, a click on 3 closes 2, and another on 3 sets
  // null.
  const [openN, setOpenN] = useState<number | null>(null)
  const [copiedN, setCopiedN] = useState<number | null>(null)

  // If copying fails this becomes null, so no button goes on saying Copied from an earlier time.
  const copy = async ({ n, text }: SavedText) => setCopiedN((await copyTextInPage(text)) ? n : null)
  // If the running edit can't be saved nothing is restored, and the words being typed aren't
  // replaced.
  const restore = async (saved: SavedText) => {
    // What is still being typed becomes a copy too, so it has to arrive first.
    if (!(await saveEdit(trackKey(recording), library))) return
    try {
      // The track's words change on the screen only when the stored transcript has come back.
      // Until then, and after an error, they stay as they were.
      const stored = await library.sendEdit(() => restoreSavedText(recordingId, saved.n))
      library.dispatch(transcriptAction(recordingId, stored))
    } catch (error) {
      library.showUnsaved(`${nameOf(saved)} wasn’t restored: ${errorMessage(error)}`)
    }
  }

  // These are bare list items, so the parent has to put them into a list.
  return texts.map((saved) => {
    const { n, text, savedAt } = saved
    const name = nameOf(saved)
    const isOpen = n === openN
    return (
      <li key={n} aria-label={name} data-help="notebook-track/original-text">
        <FileText aria-hidden className="size-3.5 justify-self-center" />
        <button
          type="button"
          className="take-name col-span-2"
          data-tip={`${isOpen ? 'Hide' : 'Show'} ${name}`}
          aria-expanded={isOpen}
          onClick={() => setOpenN(isOpen ? null : n)}
        >
          {name}
        </button>
        <span className="take-date">{longDate(dateKeyFromIso(savedAt))}</span>
        <span className="flex justify-end">
          <NotebookButton size="sm" onClick={() => void copy(saved)}>
            {n === copiedN ? 'Copied' : 'Copy'}
          </NotebookButton>
          <NotebookButton
            size="sm"
            aria-label="Restore"
            title={`Make ${name} this track's text again`}
            onClick={() => void restore(saved)}
          >
            Restore
          </NotebookButton>
        </span>
        {isOpen && <p className="saved-text">{text}</p>}
      </li>
    )
  })
}
