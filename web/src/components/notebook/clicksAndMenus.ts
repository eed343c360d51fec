import type { Edition } from '#shared/edition.ts'
import { showsRedditShare } from '../../data/edition.ts'
import { isProcessed } from '../../data/processed.ts'
import type { UiRecording } from '../../data/types.ts'
import type { LibraryAction, PlaybackState } from '../../state/libraryState.ts'
import { type MenuCommand, moveToTrash, reprocess, restore } from '../../state/trackCommands.ts'
import { sendToNotes } from '../notes/sendToNotesCommand.ts'
import {
  type ShareCommand,
  saveAudio,
  saveVideo,
  shareAudio,
  shareLink,
  shareToReddit,
} from '../sharing/shareCommands.ts'

/** What a click on a row does, as actions for the library in their order, and what the menus of a track list. */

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

/** A title that nobody has worked out yet is drawn faded. */
export const rowTitleLook = (recording: UiRecording) => (isProcessed(recording) ? 'plain' : 'unprocessed')

/** What the menu of the right button acts on: the whole selection when the row belongs to it. */
export const rowMenuIds = (selectedIds: readonly string[], id: string) =>
  selectedIds.includes(id) ? [...selectedIds] : [id]

/** In their order in every menu of a track, with a line between the groups. Archiving has its button and its key. */
const TRACK_MENU: readonly (readonly (MenuCommand | ShareCommand)[])[] = [
  [reprocess, shareLink, saveVideo, shareToReddit, saveAudio, sendToNotes],
  [moveToTrash, restore],
  [shareAudio],
]

export function trackMenuItems(
  track: Pick<UiRecording, 'id' | 'trashed'>,
  ids: readonly string[],
  edition: Edition | null,
) {
  const isSeveral = ids.length > 1
  return TRACK_MENU.map((group) =>
    group.filter((command) => {
      if (command === shareToReddit && !showsRedditShare(edition)) return false
      return 'share' in command ? !isSeveral : command.shows(track) && !(command.forOne && isSeveral)
    }),
  ).filter((group) => group.length > 0)
}

/** Whose words the panel shows: those of the chosen take, for as long as it's there to be chosen. */
export const wordsTakeId = (tabs: readonly { id: string }[], chosenId: string | null, currentId: string) =>
  tabs.find(({ id }) => id === chosenId)?.id ?? currentId
