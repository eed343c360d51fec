/*
 * Keeps a list of open dialogs and adds to it when one of their window events arrives. The
 * shortcut for Start Over takes the same path: the key handler sends the event, and the listener
 * opens the dialog. `isSetUp` matters to Start Over alone; the other dialogs open without it.
 */
import { useEffect, useState } from 'react'
import {
  ABOUT_EVENT,
  CONTACT_SUPPORT_EVENT,
  onWindowEvent,
  PROCESS_LIBRARY_EVENT,
  START_OVER_EVENT,
  sayOnWindow,
} from '../../data/windowEvents.ts'
import { isTypingTarget } from '../../state/listKeys.ts'
import { AboutDialog } from './AboutDialog.tsx'
import { ContactSupportDialog } from './ContactSupportDialog.tsx'
import { ProcessLibraryDialog } from './ProcessLibraryDialog.tsx'
import { StartOverDialog } from './StartOverDialog.tsx'
import { isStartOverShortcut } from './startOver.ts'

/** Each by the event that opens it. */
const DIALOGS = {
  [ABOUT_EVENT]: AboutDialog,
  [CONTACT_SUPPORT_EVENT]: ContactSupportDialog,
  [PROCESS_LIBRARY_EVENT]: ProcessLibraryDialog,
  [START_OVER_EVENT]: StartOverDialog,
}
type DialogEvent = keyof typeof DIALOGS

/** In a field the key is easily pressed in place of Command-S. */
const mayStartOver = (isSetUp: boolean) => isSetUp && !isTypingTarget(document.activeElement)

/** What the app's menus and a few keys open over whatever is on screen. */
export function WindowDialogs({ isSetUp }: { isSetUp: boolean }) {
  // In the order of opening, with each event in it at most once, which also makes the event usable
  // as a key.
  const [open, setOpen] = useState<readonly DialogEvent[]>([])

  useEffect(() => {
    const stops = (Object.keys(DIALOGS) as DialogEvent[]).map((event) =>
      onWindowEvent(event, () => {
        // Checked here too, since the event can come from a menu without passing through
        // `hearKey`.
        if (event === START_OVER_EVENT && !mayStartOver(isSetUp)) return
        // Returning the same array for a dialog that is already open leaves it, and what was typed
        // in it, as it is.
        setOpen((before) => (before.includes(event) ? before : [...before, event]))
      }),
    )
    const hearKey = (event: KeyboardEvent) => {
      if (!isStartOverShortcut(event) || !mayStartOver(isSetUp)) return
      // Comes after the checks, so a press that isn't acted on keeps its usual effect.
      event.preventDefault()
      sayOnWindow(START_OVER_EVENT)
    }
    window.addEventListener('keydown', hearKey)
    // The listeners hold the `isSetUp` they were made with, so they are replaced when it changes.
    return () => {
      for (const stop of stops) stop()
      window.removeEventListener('keydown', hearKey)
    }
  }, [isSetUp])

  return open.map((event) => {
    const Dialog = DIALOGS[event]
    const close = () => setOpen((before) => before.filter((other) => other !== event))
    return <Dialog key={event} onClose={close} />
  })
}
