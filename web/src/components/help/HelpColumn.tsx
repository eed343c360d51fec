import { useEffect, useLayoutEffect, useRef } from 'react'
import { onWindowEvent, TOGGLE_HELP_EVENT } from '../../data/windowEvents.ts'
import { isCommandKey } from '../../lib/isCommandKey.ts'
import { nudgeWindowResize } from '../../lib/nudgeWindowResize.ts'
import { HelpPanel } from './HelpPanel.tsx'
import { showHelp, toggleHelp, useHelpOpen } from './helpOpen.ts'

const WIDTH = 340

const closeHelp = () => showHelp(false)

/** The place of help beside whatever fills the window. It opens by itself once, for setup. */
export function HelpColumn({ isSettingUp }: { isSettingUp: boolean }) {
  const isOpen = useHelpOpen()

  const wasOffered = useRef(false)
  useEffect(() => {
    if (!isSettingUp || wasOffered.current) return
    wasOffered.current = true
    showHelp(true)
  }, [isSettingUp])

  useEffect(() => {
    const hearKey = (event: KeyboardEvent) => {
      if (!isCommandKey(event, 'h')) return
      // The desktop shell would tell of the same key once more.
      event.preventDefault()
      if (!event.repeat) toggleHelp()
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
