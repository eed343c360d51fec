/*
 * Lists the archived takes, newest first, and lets the user hear, select and restore them. The
 * list is derived from the library's state, so a restored take leaves it as soon as that state
 * changes; only the ticks and the preview are kept here. `usePreview` owns a single audio element
 * and tells the rows which of them is playing. Restoring goes through one function, for a single
 * row as for a selection, which also stops the preview if its take is among them.
 */
import { Pause, Play } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { nearestClock } from '#shared/clock.ts'
import { recordingAudioUrl } from '../../data/api/library.ts'
import type { UiRecording } from '../../data/types.ts'
import { isSecondPress } from '../../lib/secondPress.ts'
import { useLibrary } from '../../state/library.tsx'
import { isFreeSpace } from '../../state/listKeys.ts'
import { restore as restoreCommand } from '../../state/trackCommands.ts'
import { Button } from '../controls/Button.tsx'
import { dayOf, longDate } from '../notebook/memoDates.ts'
import { usePaging } from '../notebook/usePaging.ts'
import { SettingsSection } from './SettingsSection.tsx'

/**
 * Compares the timestamps as text, which gives the order in time as long as they are written in
 * the same ISO form.
 */
const newestFirst = (a: UiRecording, b: UiRecording) => b.recordedAt.localeCompare(a.recordedAt)

/** Plays one archived recording at a time, so that the user hears what it is. Nothing else shows it. */
function usePreview(isShown: boolean) {
  const { state, dispatch } = useLibrary()
  const player = useRef<HTMLAudioElement>(null)
  // Follows the audio element: set when playback is asked for, and cleared by its pause event,
  // which browsers also fire when a recording reaches its end.
  const [playingId, setPlayingId] = useState<string | null>(null)

  // Doesn't touch `playingId`; the pause event does that, so the button and the sound can't
  // disagree.
  const stop = () => player.current?.pause()
  useEffect(() => {
    // The section can be hidden without being unmounted, and the audio would go on playing behind
    // another tab.
    if (!isShown) player.current?.pause()
  }, [isShown])

  // Before the window hears it, which would play the open track beside this one.
  useEffect(() => {
    // The key is taken only while a preview plays. Otherwise Space is left to the rest of the
    // window.
    if (playingId === null) return undefined
    const hearKey = (event: KeyboardEvent) => {
      if (!isFreeSpace(event)) return
      // Also keeps Space from scrolling the panel.
      event.preventDefault()
      player.current?.pause()
    }
    document.addEventListener('keydown', hearKey)
    return () => document.removeEventListener('keydown', hearKey)
  }, [playingId])

  const play = async (recording: UiRecording) => {
    const { id } = recording
    const audio = player.current
    if (!audio) return
    // The open track would otherwise sound together with the preview.
    if (state.playback.playing) dispatch({ type: 'PAUSE' })
    // Setting the source loads it anew, so a recording that was paused starts again from its
    // beginning. It also ends whatever another row was playing.
    audio.src = recordingAudioUrl(recording)
    // Must be set before `play` settles. If River gives way to Harbour, River's rejected promise
    // finds Harbour here and leaves it alone.
    setPlayingId(id)
    // What can't be played goes quiet again, unless another one took its place.
    await audio.play().catch(() => setPlayingId((now) => (now === id ? null : now)))
  }

  return {
    playingId,
    stop,
    // A press on another row goes straight to `play`, without a stop in between.
    toggle: (recording: UiRecording) => (recording.id === playingId ? stop() : void play(recording)),
    /** To be put anywhere in the section. */
    element: (
      // biome-ignore lint/a11y/useMediaCaption: nobody wrote any for these
      <audio
        ref={player}
        onPause={({ currentTarget }) => {
          // The pause of one is told after the next has begun.
          if (currentTarget.paused) setPlayingId(null)
        }}
      />
    ),
  }
}

const restoreLabel = (count: number) => {
  if (count === 0) return 'Restore selected'
  return count === 1 ? 'Restore 1 take' : `Restore ${count} takes`
}

/** The recordings that the user put away, which nothing else in the window shows. */
export function ArchiveSection({ active }: { active: boolean }) {
  const library = useLibrary()
  const { recordings } = library.state
  // `filter` makes a new array, so sorting it in place doesn't disturb the library's state.
  const archived = useMemo(() => recordings.filter(({ trashed }) => trashed).sort(newestFirst), [recordings])
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())
  // `selected` may still hold ids that have left the archive by another way. Counting only those
  // still listed keeps the label and the restore right: with two ticked and one of them gone, it
  // says 1.
  const chosen = archived.filter(({ id }) => selected.has(id)).map(({ id }) => id)
  const preview = usePreview(active)
  const scroller = useRef<Element | null>(null)
  // Only the first `drawn` rows are rendered, and the sentinel stands below them while there are
  // more. The counts and "Select all" go by the whole archive, rows not yet drawn included.
  const { drawn, sentinel } = usePaging(scroller, 'archive', archived.length, -1)

  // Builds a new set each time, since React wouldn't redraw for the same one changed in place.
  const select = (id: string, isSelected: boolean) => {
    const others = [...selected].filter((other) => other !== id)
    setSelected(new Set(isSelected ? [...others, id] : others))
  }
  const restore = (ids: readonly string[]) => {
    // Done first, because the row goes away with its Pause button and nothing in the list could
    // then stop the sound.
    if (preview.playingId && ids.includes(preview.playingId)) preview.stop()
    restoreCommand.run(library, ids)
    // Clears every tick, also when a single row was restored by its own button.
    setSelected(new Set())
  }

  return (
    <SettingsSection
      title="Archive"
      helpId="settings-archive"
      about="Takes you archived are hidden from the library. Restore puts a take back."
    >
      {preview.element}
      {archived.length === 0 ? (
        <p className="text-soft">Archive is empty.</p>
      ) : (
        <div
          ref={(list) => {
            // The tab panel is rendered by a parent, so it is looked up from the list. It is null
            // while the archive is empty, as there is no list then.
            scroller.current = list?.closest('[role="tabpanel"]') ?? null
          }}
        >
          <div
            data-help="settings-archive/restore-several"
            className="flex items-center gap-3 border-y border-line py-2"
          >
            <Tick
              label="Select all archived takes"
              checked={chosen.length === archived.length}
              onChange={(isSelected) => setSelected(new Set(isSelected ? archived.map(({ id }) => id) : []))}
            />
            <p className="flex-1 text-soft">
              {chosen.length > 0
                ? `${chosen.length} of ${archived.length} selected`
                : `${archived.length} archived`}
            </p>
            <Button disabled={chosen.length === 0} onClick={() => restore(chosen)}>
              <restoreCommand.Icon aria-hidden className="size-4" />
              {restoreLabel(chosen.length)}
            </Button>
          </div>
          <ul aria-label="Archived takes">
            {archived.slice(0, drawn).map((recording) => (
              <ArchivedRow
                key={recording.id}
                recording={recording}
                isSelected={selected.has(recording.id)}
                isPlaying={preview.playingId === recording.id}
                onSelect={(isSelected) => select(recording.id, isSelected)}
                onPlay={() => preview.toggle(recording)}
                onRestore={() => restore([recording.id])}
              />
            ))}
          </ul>
          {drawn < archived.length && <div ref={sentinel} className="h-px" />}
        </div>
      )}
    </SettingsSection>
  )
}

interface TickProps {
  label: string
  checked: boolean
  onChange: (checked: boolean) => void
}

/** The hand needs more room than the eye. */
const Tick = ({ label, checked, onChange }: TickProps) => (
  <label className="grid size-7 shrink-0 place-content-center">
    <input
      type="checkbox"
      className="size-3.5 accent-accent"
      aria-label={label}
      checked={checked}
      onChange={(event) => onChange(event.target.checked)}
    />
  </label>
)

interface ArchivedRowProps {
  recording: UiRecording
  isSelected: boolean
  isPlaying: boolean
  onSelect: (isSelected: boolean) => void
  onPlay: () => void
  onRestore: () => void
}

/**
 * Keeps no state of its own. The title is part of each control's label, since the rows' buttons
 * would otherwise sound alike to a screen reader.
 */
function ArchivedRow({ recording, isSelected, isPlaying, onSelect, onPlay, onRestore }: ArchivedRowProps) {
  const { title, durationSeconds, audioMissing } = recording
  const PlayIcon = isPlaying ? Pause : Play
  return (
    <li className="flex items-center gap-3 border-b border-line py-2">
      <Tick label={`Select ${title}`} checked={isSelected} onChange={onSelect} />
      <button
        type="button"
        className="nb-btn size-icon"
        aria-label={`${isPlaying ? 'Pause' : 'Play'} ${title}`}
        title={audioMissing ? 'The audio isn’t on this Mac' : undefined}
        disabled={audioMissing}
        onClick={onPlay}
      >
        <PlayIcon aria-hidden className="size-4" />
      </button>
      <div className="min-w-0 flex-1">
        <p className="truncate" title={title}>
          {title}
        </p>
        <p className="text-small text-soft">
          {longDate(dayOf(recording))} · {nearestClock(durationSeconds)}
        </p>
      </div>
      <Button
        aria-label={`Restore ${title}`}
        // The next row has come up under the second press of a double click.
        onClick={(event) => !isSecondPress(event) && onRestore()}
      >
        Restore
      </Button>
    </li>
  )
}
