import type { Edition } from '#shared/edition.ts'
import { oneLine, shortLine } from '#shared/oneLine.ts'
import { mainViewLabel } from '../../data/edition.ts'
import { readStored, writeStored } from '../../lib/storage.ts'

const COLLAPSED_KEY = 'pellucrane.bossNote.collapsed'

export const readBossNoteCollapsed = () => readStored(COLLAPSED_KEY) === '1'
export const writeBossNoteCollapsed = (isCollapsed: boolean) =>
  writeStored(COLLAPSED_KEY, isCollapsed ? '1' : '0')

export const bossNoteViewName = (viewMode: 'studio' | 'settings', edition: Edition | null) =>
  viewMode === 'settings' ? 'Settings' : mainViewLabel(edition)

/** What the window shows while a note about it is written. */
export interface TesterNoteScreen {
  /** The step of setup, counted from 1. */
  setup: { index: number; count: number; title: string } | null
  view: string
  settingsTab: string | null
  recording: { id: string; title: string } | null
  /** The help about what was clicked last. */
  help: string | null
  selection: string
}

const SELECTION_MAX = 200

export const trimSelection = (text: string, longest = SELECTION_MAX) => shortLine(text, longest)

/** One line about it, for whoever reads the note. */
export function bossNoteContext({ setup, view, settingsTab, recording, help, selection }: TesterNoteScreen) {
  const selected = trimSelection(selection)
  const parts = [
    setup
      ? `setup step ${setup.index} of ${setup.count}, ${setup.title}`
      : view && [view, settingsTab && `${settingsTab} tab`].filter(Boolean).join(', '),
    recording && !setup && `recording ${recording.id} "${oneLine(recording.title)}"`,
    help && `help: ${help}`,
    selected && `selected: "${selected}"`,
  ].filter(Boolean)
  return parts.length ? `[app: ${parts.join('; ')}]` : ''
}
