import { ListMusic } from 'lucide-react'
import { helpIdFor, takeLabel, takeNames } from '../../data/edition.ts'
import { familyPanelRows } from '../../data/takeFamilies.ts'
import { nearestClock } from '../../lib/clock.ts'
import { useEdition } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { moveToTrash } from '../../state/trackCommands.ts'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { dayOf, longDate } from './memoDates.ts'

/** The way from one take of a song to the others. Nothing where there's only one. */
export function TakesList({ recordingId }: { recordingId: string }) {
  const { state, dispatch } = useLibrary()
  const edition = useEdition()
  const names = takeNames(edition)
  const rows = familyPanelRows(state.recordings, recordingId, (takeNumber) => takeLabel(takeNumber, edition))
  if (rows.length === 0) return null
  const byId = new Map(state.recordings.map((recording) => [recording.id, recording]))

  return (
    <section aria-label={names.newTakes} data-help={helpIdFor('notebook-track/new-takes', edition)}>
      <h3 className="track-heading">
        <ListMusic aria-hidden className="size-3.5" /> {names.newTakes}
      </h3>
      <ul className="takes">
        {rows.map(({ id, label, isCurrent, isOriginal }) => {
          const recording = byId.get(id)
          if (!recording) return null
          return (
            <li key={id} aria-current={isCurrent || undefined}>
              {isCurrent ? (
                <span className="take-name">
                  {label} <span className="text-faint">this {names.take.toLowerCase()}</span>
                </span>
              ) : (
                <button
                  type="button"
                  className="take-name"
                  data-tip={`Open ${recording.title}`}
                  onClick={() => dispatch({ type: 'SELECT_RECORDING', id })}
                >
                  {label}
                </button>
              )}
              <span>{nearestClock(recording.durationSeconds)}</span>
              <span>{longDate(dayOf(recording))}</span>
              {isOriginal ? (
                <span className="size-7" />
              ) : (
                <NotebookButton
                  size="icon"
                  aria-label={`Move ${label} to Trash`}
                  onClick={() => moveToTrash.run({ state, dispatch }, [id])}
                >
                  <moveToTrash.Icon aria-hidden className="size-3.5" />
                </NotebookButton>
              )}
            </li>
          )
        })}
      </ul>
    </section>
  )
}
