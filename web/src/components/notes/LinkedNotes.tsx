/*
 * Lists the Apple Notes linked to one recording, where a note can be shown in Notes, confirmed as
 * a match or unlinked. The list is fetched when the recording changes; after that it is edited in
 * place once the server has agreed, without another fetch. Every press passes through once, which
 * drops the second half of a double click, and then through run, which clears the last error and
 * shows a new one if the request fails.
 */
import './notes.css'
import { Check, NotebookText, X } from 'lucide-react'
import { type MouseEvent, useEffect, useState } from 'react'
import type { ApiAppleNote } from '#shared/appleNote.ts'
import { errorMessage } from '#shared/errorMessage.ts'
import {
  fetchRecordingAppleNotes,
  linkAppleNote,
  showAppleNote,
  unlinkAppleNote,
} from '../../data/api/appleNotes.ts'
import { isSecondPress } from '../../lib/secondPress.ts'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { isSuggestedLink, notePreview } from './linkedNotes.ts'

/** What was pressed may be gone, and another note in its place, when the second press of a double click comes. */
const once = (deed: () => unknown) => (event: MouseEvent) => {
  if (!isSecondPress(event)) deed()
}

/** The notes in Apple Notes that go with a recording. Nothing where there are none, or where nobody can say. */
export function LinkedNotes({ recordingId }: { recordingId: string }) {
  const [notes, setNotes] = useState<readonly ApiAppleNote[]>([])
  const [error, setError] = useState<string | null>(null)
  useEffect(() => {
    // A recording that takes the place of a words-only track has the panel from then on.
    let isOpen = true
    // A failed fetch is swallowed, so it shows no error.
    fetchRecordingAppleNotes(recordingId).then(
      (found) => isOpen && setNotes(found),
      () => {},
    )
    // Without this, a slow answer for the recording before could overwrite the notes of the one
    // now open.
    return () => {
      isOpen = false
    }
  }, [recordingId])
  // This has to stand below the hooks, which must run in the same order on every render. It also
  // takes the section away once the last note is unlinked.
  if (notes.length === 0) return null

  // Rejections end here as the error text, so the click handlers needn't wait for or catch
  // anything.
  const run = async (deed: () => Promise<void>) => {
    setError(null)
    await deed().catch((reason) => setError(errorMessage(reason)))
  }
  const confirm = ({ id }: ApiAppleNote) =>
    run(async () => {
      // The server's note takes the old one's place in the list, so its "Suggested" mark and
      // Confirm button go as soon as its link no longer has the origin "auto".
      const linked = await linkAppleNote(id, recordingId)
      setNotes((now) => now.map((note) => (note.id === id ? linked : note)))
    })
  const unlink = ({ id }: ApiAppleNote) =>
    run(async () => {
      // If this rejects, the line below is skipped and the note stays, with the error under the
      // list. The filter works on the list as it is by then, so a change made during the wait
      // isn't lost.
      await unlinkAppleNote(id, recordingId)
      setNotes((now) => now.filter((note) => note.id !== id))
    })

  return (
    <section aria-label="Linked Apple Notes" data-help="notebook-track/linked-apple-notes">
      <h3 className="track-heading">
        <NotebookText aria-hidden className="size-3.5" /> Linked Apple Notes
      </h3>
      <ul className="linked-notes">
        {notes.map((note) => {
          const isSuggested = isSuggestedLink(note, recordingId)
          const preview = notePreview(note)
          return (
            <li key={note.id}>
              <button
                type="button"
                className="linked-note"
                data-tip="Show in Apple Notes"
                onClick={once(() => run(() => showAppleNote(note.id)))}
              >
                <span className="linked-note-title">
                  <span dir="auto">{note.title?.trim() || 'Untitled note'}</span>
                  {isSuggested && <span className="suggested">Suggested</span>}
                </span>
                {preview && <span className="linked-note-words">{preview}</span>}
              </button>
              {isSuggested && (
                <NotebookButton size="icon" aria-label="Confirm link" onClick={once(() => confirm(note))}>
                  <Check aria-hidden className="size-3.5" />
                </NotebookButton>
              )}
              <NotebookButton
                size="icon"
                aria-label="Unlink note"
                tipLabel="Unlink"
                onClick={once(() => unlink(note))}
              >
                <X aria-hidden className="size-3.5" />
              </NotebookButton>
            </li>
          )
        })}
      </ul>
      {error !== null && (
        <p role="alert" className="text-small text-soft select-text">
          {error}
        </p>
      )}
    </section>
  )
}
