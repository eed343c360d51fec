import { requestAppQuit } from '../../data/api/app.ts'
import { showsTuner } from '../../data/edition.ts'
import {
  ABOUT_EVENT,
  CONTACT_SUPPORT_EVENT,
  SETTINGS_EVENT,
  sayOnWindow,
  TUNER_EVENT,
} from '../../data/windowEvents.ts'
import { useEdition } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { requestNewRecording } from '../../state/newRecordingLatch.ts'

interface AppMenuItem {
  label: string
  /** Only shown; whoever owns the key hears it. */
  shortcut?: string
  disabled?: boolean
  separatorBefore?: boolean
  select: () => void
}

/** The same items as in the desktop shell's menu bar, and Undo. */
export function useAppMenu(): AppMenuItem[] {
  const { state, undo, undoLabel, canUndo } = useLibrary()
  const hasTuner = showsTuner(useEdition())
  // All three open beside the library, or not at all.
  const disabled = state.loadStatus !== 'ready'
  return [
    { label: 'About', select: () => sayOnWindow(ABOUT_EVENT) },
    { label: undoLabel, shortcut: '⌘Z', disabled: !canUndo, select: undo },
    { label: 'New Recording', shortcut: '⌘R', disabled, select: requestNewRecording },
    ...(hasTuner ? [{ label: 'Tuner', disabled, select: () => sayOnWindow(TUNER_EVENT) }] : []),
    { label: 'Settings', disabled, select: () => sayOnWindow(SETTINGS_EVENT) },
    { label: 'Contact Support…', select: () => sayOnWindow(CONTACT_SUPPORT_EVENT) },
    // Without the desktop app there is nothing to quit.
    { label: 'Exit', separatorBefore: true, select: () => void requestAppQuit().catch(() => {}) },
  ]
}
