import { isTakeId } from '#shared/sourceIds.ts'
import { isKeepersTagged } from '#shared/tags.ts'
import { isProcessed } from '../../data/processed.ts'
import type { TriageState, UiRecording } from '../../data/types.ts'
import type { DialogAnchor, LibraryAction, PlaybackState } from '../../state/libraryState.ts'
import type { MemoStatus } from './memos.ts'

/** What a click, a swipe or a button does to a track, as actions for the library in their order. */

interface ClickPreferences {
  autoPlay: boolean
}

/** A plain click opens the track. With auto-play it plays too, or pauses what plays already. */
export function listClickActions(
  { id, audioMissing }: Pick<UiRecording, 'id' | 'audioMissing'>,
  playback: PlaybackState,
  { autoPlay }: ClickPreferences,
): LibraryAction[] {
  const select = { type: 'SELECT_RECORDING', id } as const
  const playOrPause = { type: 'PLAY_TOGGLE', id } as const
  if (!autoPlay || audioMissing) return [select]
  return playback.playing && playback.recordingId === id ? [playOrPause] : [select, playOrPause]
}

export function rowClickActions(
  recording: Pick<UiRecording, 'id' | 'audioMissing'>,
  playback: PlaybackState,
  { metaKey, ctrlKey }: { metaKey: boolean; ctrlKey: boolean },
  preferences: ClickPreferences,
): LibraryAction[] {
  if (metaKey) return [{ type: 'TOGGLE_CHECKBOX', id: recording.id }]
  // On a Mac that opens the menu of the right button.
  if (ctrlKey) return []
  return listClickActions(recording, playback, preferences)
}

/** Whoever sorted a recording has heard it; whoever takes that back hasn't said otherwise. */
const sortAs = (id: string, triage: TriageState): LibraryAction[] => [
  { type: 'SET_TRIAGE', id, triage },
  ...(triage === 'backlog' ? [] : [{ type: 'MARK_REVIEWED', id, reviewed: true } as const]),
]

export const swipeActions = (
  { id, tags }: Pick<UiRecording, 'id' | 'tags'>,
  direction: 'left' | 'right',
  anchor?: DialogAnchor,
): LibraryAction[] =>
  direction === 'left'
    ? [{ type: 'REQUEST_TRASH', ids: [id], anchor }]
    : sortAs(id, isKeepersTagged(tags) ? 'backlog' : 'keepers')

/** The three buttons under a track. Each takes itself back. */
export function decideActions(
  { id, status }: { id: string; status: MemoStatus },
  decision: Exclude<MemoStatus, 'unreviewed'>,
  anchor?: DialogAnchor,
): LibraryAction[] {
  if (decision === 'trash') {
    return [
      status === 'trash' ? { type: 'RESTORE', ids: [id] } : { type: 'REQUEST_TRASH', ids: [id], anchor },
    ]
  }
  if (status === decision) return sortAs(id, 'backlog')
  return sortAs(id, decision === 'keep' ? 'keepers' : 'hold')
}

/** A title that nobody has worked out yet is drawn faded. */
export const rowTitleLook = (recording: UiRecording) => (isProcessed(recording) ? 'plain' : 'unprocessed')

/** What the menu of the right button acts on: the whole selection when the row belongs to it. */
export const rowMenuIds = (selectedIds: readonly string[], id: string) =>
  selectedIds.includes(id) ? [...selectedIds] : [id]

export interface TrackMenuItem {
  key: 'restore' | 'trash'
  label: string
  destructive?: true
}

/** Archiving is left to its button and to Delete. Only a take's file is the app's own to put into the Trash. */
export function trackMenuItems({ id, trashed }: Pick<UiRecording, 'id' | 'trashed'>): TrackMenuItem[] {
  if (trashed) return [{ key: 'restore', label: 'Restore' }]
  return isTakeId(id) ? [{ key: 'trash', label: 'Move to Trash', destructive: true }] : []
}

/** A selection is restored together; a file goes to the Trash alone, with its question. */
export const rowMenuItems = (recording: Pick<UiRecording, 'id' | 'trashed'>, ids: readonly string[]) =>
  trackMenuItems(recording).filter(({ key }) => key === 'restore' || ids.length === 1)

export const trackMenuAction = (
  key: TrackMenuItem['key'],
  ids: readonly string[],
  id: string,
): LibraryAction => (key === 'restore' ? { type: 'RESTORE', ids } : { type: 'REQUEST_TRASH_FILE', id })
