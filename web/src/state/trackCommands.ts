import { Archive, ArchiveRestore, Clock, Heart, type LucideIcon, RefreshCw, Trash2 } from 'lucide-react'
import { isTakeId } from '#shared/sourceIds.ts'
import { type SyncedTriage, tagsToTriageState } from '#shared/tags.ts'
import type { TriageState } from '../data/triage.ts'
import type { UiRecording } from '../data/types.ts'
import type { DialogAnchor } from '../lib/placeAbove.ts'
import type { LibraryContextValue } from './libraryStore.ts'
import { isReprocessing, reprocess as reprocessTracks } from './reprocess.ts'

/**
 * What the user can do to tracks, each thing declared once: menus, buttons, swipes, keys and the Undo item all read it
 * here. Each menu lists those that it offers, in its own order.
 */

export type CommandLibrary = Pick<LibraryContextValue, 'state' | 'dispatch' | 'refresh' | 'editsSaved'>

/**
 * A place near the track that can say what went wrong, and is told null when it's tried again. It answers whether it's still on
 * screen.
 */
export type TellError = (error: string | null) => boolean

interface Command {
  /** In a menu, and after "Undo". */
  label: string
  /** Does it to these tracks. What it has to ask opens above the anchor. */
  run: (library: CommandLibrary, ids: readonly string[], anchor?: DialogAnchor, tell?: TellError) => void
}

type ButtonCommand = Command & { Icon: LucideIcon }

/** It works wherever the focus is, outside of what is typed into. */
type KeyCommand = Command & { keys: readonly string[] }

export interface MenuCommand extends ButtonCommand {
  /** Whether it can be done to a track as it is now. */
  shows: (track: Pick<UiRecording, 'id' | 'trashed'>) => boolean
  /** It's there, but can't be done now, to the track that the menu was opened on or to all that it's for. */
  isDisabled?: (
    track: Pick<UiRecording, 'id' | 'audioMissing'>,
    all: readonly Pick<UiRecording, 'transcript'>[],
  ) => boolean
  /** What the menu says in place of the label, while there is something to tell. */
  labelNow?: (track: Pick<UiRecording, 'id'>) => string | null
  /** A selection isn't offered it. */
  forOne?: true
  /** Takes something away that the app can't bring back. */
  destructive?: true
}

/** Sorts a track. Where it's sorted so already, that is taken back. */
const sortAs =
  (triage: TriageState, stored: SyncedTriage): Command['run'] =>
  ({ state, dispatch }, [id]) => {
    const track = state.recordings.find((recording) => recording.id === id)
    if (!track) return
    const isTakenBack = !track.trashed && tagsToTriageState(track.tags) === stored
    dispatch({ type: 'SET_TRIAGE', id: track.id, triage: isTakenBack ? 'backlog' : triage })
    // Whoever sorted a recording has heard it; whoever takes that back hasn't said otherwise.
    if (!isTakenBack) dispatch({ type: 'MARK_REVIEWED', id: track.id, reviewed: true })
  }

export const keep: ButtonCommand = { label: 'Keep', Icon: Heart, run: sortAs('keepers', 'keep') }
export const hold: ButtonCommand = { label: 'Hold', Icon: Clock, run: sortAs('hold', 'hold') }

export const archive: MenuCommand & KeyCommand = {
  label: 'Archive',
  Icon: Archive,
  keys: ['Delete', 'Backspace'],
  shows: ({ trashed }) => !trashed,
  run: ({ dispatch }, ids, anchor) => dispatch({ type: 'REQUEST_TRASH', ids, anchor }),
}

/** Hears the track, writes down its words and names it, all anew. */
export const reprocess: MenuCommand = {
  label: 'Re-process',
  Icon: RefreshCw,
  shows: () => true,
  isDisabled: ({ id, audioMissing }) => audioMissing || isReprocessing(id),
  run(library, ids) {
    // Processing takes a while. A selection left behind would be what Delete means, long after.
    if (ids.length > 1) library.dispatch({ type: 'CLEAR_SELECTION' })
    void reprocessTracks(ids, library)
  },
}

export const restore: MenuCommand = {
  label: 'Restore',
  Icon: ArchiveRestore,
  shows: ({ trashed }) => trashed,
  run: ({ dispatch }, ids) => dispatch({ type: 'RESTORE', ids }),
}

/** Only a take's file is the app's own to put into the Trash. */
export const moveToTrash: MenuCommand = {
  label: 'Move to Trash',
  Icon: Trash2,
  forOne: true,
  destructive: true,
  shows: ({ id, trashed }) => !trashed && isTakeId(id),
  run({ dispatch }, [id]) {
    if (id !== undefined) dispatch({ type: 'REQUEST_TRASH_FILE', id })
  },
}

export const rename: KeyCommand = {
  label: 'Rename',
  keys: ['Enter'],
  run({ dispatch }, [id]) {
    if (id !== undefined) dispatch({ type: 'START_TITLE_EDIT', id })
  },
}
