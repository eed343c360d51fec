import { CircleAlert, X } from 'lucide-react'
import { useLibrary } from '../../state/library.tsx'
import { dismissReprocessed, useReprocessing } from '../../state/reprocess.ts'
import { useUndone } from '../../state/useUndone.ts'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { dismissNotesNews, useNotesNews } from '../notes/sendToNotesCommand.ts'

/** How far several tracks are that are processed anew, and which failed. Of a single one its own panel tells. */
function useReprocessed() {
  const { recordings } = useLibrary().state
  const { ids, done, errors } = useReprocessing()
  if (ids.length < 2) return null
  if (done < ids.length) return { text: `Re-processing ${done + 1} of ${ids.length}…`, dismiss: null }
  const failed = ids.filter((id) => errors.has(id))
  const [first] = failed
  if (first === undefined) return null
  const title = recordings.find(({ id }) => id === first)?.title ?? 'A track that is gone'
  const others = failed.length > 1 ? `, and ${failed.length - 1} more` : ''
  return { text: `Not processed: “${title}”${others}. ${errors.get(first)}`, dismiss: dismissReprocessed }
}

/** What became of the tracks that were sent to Notes. */
function useSentToNotes() {
  const news = useNotesNews()
  return news && { text: news.text, dismiss: news.state === 'failed' ? dismissNotesNews : null }
}

/** The notebook's news, at the foot of the list. */
export function StatusLine() {
  const undone = useUndone()
  const news = [
    undone === null ? null : { text: undone, dismiss: null },
    useSentToNotes(),
    useReprocessed(),
  ].filter((each) => each !== null)
  return (
    <div role="status" className="status-line">
      {news.map(({ text, dismiss }) => (
        <p key={text} role={dismiss ? 'alert' : undefined}>
          {dismiss && <CircleAlert aria-hidden className="size-3.5 flex-none" />}
          {text}
          {dismiss && (
            <NotebookButton size="icon" aria-label="Dismiss" onClick={dismiss}>
              <X aria-hidden className="size-3.5" />
            </NotebookButton>
          )}
        </p>
      ))}
    </div>
  )
}
