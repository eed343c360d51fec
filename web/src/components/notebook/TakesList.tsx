/*
 * Lists the takes that belong with the open track, each with its play button, name, length and
 * date, followed by the track's saved texts. The rows are worked out from the library on each
 * render, and what a click does goes back to the library as an action, so the list holds no state
 * itself. The original take gets an empty cell where the others have their Trash button, which
 * keeps the columns in line.
 */
import { ListMusic, Pause, Play } from 'lucide-react'
import { nearestClock } from '#shared/clock.ts'
import { helpIdFor, takeLabel, takeNames } from '../../data/edition.ts'
import { familyPanelRows } from '../../data/takeFamilies.ts'
import type { UiRecording } from '../../data/types.ts'
import { useEdition } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { moveToTrash } from '../../state/trackCommands.ts'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { dayOf, longDate } from './memoDates.ts'
import { SavedTexts } from './SavedTexts.tsx'
import { useSavedTexts } from './useSavedTexts.ts'

/** The way from one take of a song to the others, and back to its earlier words. Nothing where there are none. */
export function TakesList({ recording: open }: { recording: UiRecording }) {
  const library = useLibrary()
  const { state, dispatch } = library
  const edition = useEdition()
  const names = takeNames(edition)
  // Called before the early return below, since hooks must run in the same order on each render.
  const texts = useSavedTexts(open)
  const rows = familyPanelRows(state.recordings, open.id, (takeNumber) => takeLabel(takeNumber, edition))
  // Either kind is enough to show the section. With saved texts alone the list stands without its
  // heading.
  if (rows.length === 0 && texts.length === 0) return null
  // The rows carry only ids and labels; title, length, date and missing audio are looked up here.
  const byId = new Map(state.recordings.map((recording) => [recording.id, recording]))

  return (
    <section aria-label={names.newTakes} data-help={helpIdFor('notebook-track/new-takes', edition)}>
      {rows.length > 0 && (
        <h3 className="track-heading">
          <ListMusic aria-hidden className="size-3.5" /> {names.newTakes}
        </h3>
      )}
      <ul className="takes">
        {rows.map(({ id, label, isCurrent, isOriginal }) => {
          const recording = byId.get(id)
          if (!recording) return null
          // Both parts are needed: a paused take still is the player's recording, and while
          // another one plays this row must offer Play.
          const isPlaying = state.playback.playing && state.playback.recordingId === id
          const PlayIcon = isPlaying ? Pause : Play
          return (
            <li key={id} aria-current={isCurrent || undefined}>
              <NotebookButton
                size="icon"
                aria-label={`${isPlaying ? 'Pause' : 'Play'} ${label}`}
                tipLabel={isPlaying ? 'Pause' : 'Play'}
                disabled={recording.audioMissing}
                onClick={() => dispatch({ type: 'PLAY_TOGGLE', id })}
              >
                <PlayIcon aria-hidden className="size-3.5" />
              </NotebookButton>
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
              <span className="take-date">{longDate(dayOf(recording))}</span>
              {isOriginal ? (
                <span />
              ) : (
                <NotebookButton
                  size="icon"
                  className="justify-self-end"
                  aria-label={`Move ${label} to Trash`}
                  onClick={() => moveToTrash.run(library, [id])}
                >
                  <moveToTrash.Icon aria-hidden className="size-3.5" />
                </NotebookButton>
              )}
            </li>
          )
        })}
        <SavedTexts recording={open} texts={texts} />
      </ul>
    </section>
  )
}
