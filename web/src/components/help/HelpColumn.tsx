import { useEffect, useLayoutEffect, useRef } from 'react'
import { fetchTesterFlag } from '../../data/api/testers.ts'
import { onWindowEvent, TOGGLE_HELP_EVENT } from '../../data/windowEvents.ts'
import { isCommandKey } from '../../lib/isCommandKey.ts'
import { nudgeWindowResize } from '../../lib/nudgeWindowResize.ts'
import { isTypingTarget } from '../../state/listKeys.ts'
import { HelpPanel } from './HelpPanel.tsx'
import { isHelpEditShortcut, requestHelpEdit } from './helpEditMode.ts'
import { isHelpOpen, offerHelp, showHelp, toggleHelp, useHelpOpen } from './helpOpen.ts'

const WIDTH = 340

const closeHelp = () => showHelp(false)

/** Help opens with the focus in its search: as long as nothing is typed there, the key isn't the search's. */
const isEmptySearch = (target: EventTarget | null) =>
  target instanceof HTMLInputElement && target.ariaLabel === 'Search help' && !target.value

async function editHelp() {
  if (!(await fetchTesterFlag())) return
  requestHelpEdit(isHelpOpen() ? 'toggle' : 'on')
  showHelp(true)
}

/** The place of help beside whatever fills the window. It opens by itself once, for setup. */
export function HelpColumn({ isSettingUp }: { isSettingUp: boolean }) {
  const isOpen = useHelpOpen()

  const wasOffered = useRef(false)
  useEffect(() => {
    if (!isSettingUp || wasOffered.current) return
    wasOffered.current = true
    offerHelp()
  }, [isSettingUp])

  useEffect(() => {
    const hearKey = (event: KeyboardEvent) => {
      const isEdit =
        isHelpEditShortcut(event) && (!isTypingTarget(event.target) || isEmptySearch(event.target))
      if (!isEdit && !isCommandKey(event, 'h')) return
      // The desktop shell would tell of the same key once more.
      event.preventDefault()
      if (event.repeat) return
      if (isEdit) void editHelp()
      else toggleHelp()
    }
    window.addEventListener('keydown', hearKey)
    const stop = onWindowEvent(TOGGLE_HELP_EVENT, toggleHelp)
    return () => {
      window.removeEventListener('keydown', hearKey)
      stop()
      closeHelp()
    }
  }, [])

  useLayoutEffect(() => {
    nudgeWindowResize(isOpen ? WIDTH : 0)
    return () => nudgeWindowResize(0)
  }, [isOpen])

  return isOpen && <HelpPanel onClose={closeHelp} />
}
