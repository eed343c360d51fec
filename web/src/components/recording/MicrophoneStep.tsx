/*
 * Shows one step that the user must take before the microphone can be heard, with a button that
 * opens the matching pane of the system settings. The need picks the title, button and pane from a
 * table, while the caller brings the explanation and any further buttons.
 */
import type { ReactNode } from 'react'
import { withAppName } from '../../data/appName.ts'
import { MICROPHONE_PANE, SOUND_INPUT_PANE } from '../../data/systemSettingsLinks.ts'
import { useAppName } from '../../state/edition.tsx'
import { Button } from '../controls/Button.tsx'
import type { MicrophoneNeed } from './microphone.ts'

/**
 * Looked up by the need itself, so each need must have its entry here under the same name.
 */
const STEPS = {
  'needs-microphone': {
    title: 'Let Pellucrane use the microphone',
    button: 'Open System Settings',
    pane: MICROPHONE_PANE,
  },
  'needs-input': {
    title: 'Plug in or choose a microphone',
    button: 'Open Sound Settings',
    pane: SOUND_INPUT_PANE,
  },
}

interface MicrophoneStepProps {
  need: MicrophoneNeed
  /** What to do there, and what then happens by itself. */
  text: string
  /** Further buttons. */
  children?: ReactNode
}

/** Says what keeps the window from listening, and leads to where it can be changed. */
export function MicrophoneStep({ need, text, children }: MicrophoneStepProps) {
  const { button, pane, ...step } = STEPS[need]
  const appName = useAppName()
  // Worked out once, because the section's label and its heading must say the same.
  const title = withAppName(step.title, appName)
  return (
    <section aria-label={title} className="grid gap-1">
      <h3 className="font-semibold">{title}</h3>
      <p className="text-pretty text-soft">{withAppName(text, appName)}</p>
      <div className="mt-2 flex flex-wrap gap-2">
        <Button look="main" onClick={() => window.location.assign(pane)}>
          {button}
        </Button>
        {children}
      </div>
    </section>
  )
}
