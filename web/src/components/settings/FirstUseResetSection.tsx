/*
 * Offers a reset of the profile to what a new user has, behind a word that must be typed first.
 * The typed word opens the button, and submitting the form runs the reset and then reloads the
 * page. Progress and failure go two ways: the button's label comes from state held here, while
 * messages and errors go to the status line that the caller passes in. On a profile kept for such
 * tests the red warning is left out, as no real library is at stake.
 */
import { RotateCcw } from 'lucide-react'
import { useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import { resetToFirstUse } from '../../data/api/testers.ts'
import { Button } from '../controls/Button.tsx'
import { ConfirmWordField } from '../controls/ConfirmWordField.tsx'
import { RESET_CONFIRM_WORD, resetConfirmed, startOverAndReload } from '../dialogs/startOver.ts'
import { armFirstUse } from '../firstUse/onboarding.ts'
import { SettingsSection } from './SettingsSection.tsx'
import { NotedTick } from './SettingTick.tsx'
import type { StatusLine } from './useStatusLine.ts'

/**
 * Picks only the two setters of the status line: the section writes to it and never reads it.
 */
interface FirstUseResetSectionProps extends Pick<StatusLine, 'setMessage' | 'setError'> {
  /** The app was started on a profile that is only for this. */
  isFreshProfile: boolean
}

/** Lets whoever builds the app begin as a new user again. */
export function FirstUseResetSection({ isFreshProfile, setMessage, setError }: FirstUseResetSectionProps) {
  // Starts ticked, so the models are removed only if the user unticks it before the reset.
  const [keepsModels, setKeepsModels] = useState(true)
  const [typed, setTyped] = useState('')
  const [isResetting, setResetting] = useState(false)

  const reset = async () => {
    // Checked here as well as on the button, so the function itself does nothing without the word
    // or while a reset is running.
    if (!resetConfirmed(typed) || isResetting) return
    setResetting(true)
    // Clears what an earlier action left on the status line, so that an old error isn't taken for
    // one of this attempt.
    setMessage(null)
    setError(null)
    try {
      // The steps are passed as functions and none is called here, so their order is up to
      // startOverAndReload. The tick for the models is read when startOver is called, from the
      // render in which the form was submitted.
      await startOverAndReload({
        startOver: () => resetToFirstUse(keepsModels),
        armFirstUse,
        reload: () => window.location.reload(),
      })
    } catch (error) {
      setError(errorMessage(error))
      // Only a failure opens the button again. After success it stays disabled, so no second reset
      // can begin while the page is about to reload.
      setResetting(false)
    }
  }

  return (
    <SettingsSection
      title={isFreshProfile ? 'First-use test (dev)' : 'Reset this profile to first-use (dev)'}
      helpId="settings-about"
    >
      {!isFreshProfile && (
        <p className="text-danger">
          This wipes the profile that the app is using now, with its real titles, transcripts, analysis and
          settings. To try setup without touching it, start the app on a profile of its own:{' '}
          <code className="font-mono select-text">
            PELLUCRANE_FRESH_PROFILE=1 PELLUCRANE_HOME=FOLDER npm start
          </code>
        </p>
      )}
      <p className="text-soft">
        You become a new user: the settings, the downloaded models (unless you keep them below) and every
        title, transcript and analysis are removed, Voice Memos is read again under its own names, and setup
        plays again. Audio on disk is never deleted.
      </p>
      <form
        className="grid justify-items-start gap-2"
        onSubmit={(event) => {
          // Without this the browser would submit the form by itself and load the page anew, which
          // would cut the reset off.
          event.preventDefault()
          void reset()
        }}
      >
        <NotedTick
          label="Keep downloaded models (skip the 3 GB re-download; untick to test the download steps)"
          shortLabel="Keep downloaded models on reset"
          checked={keepsModels}
          onChange={setKeepsModels}
        />
        <ConfirmWordField
          word={RESET_CONFIRM_WORD}
          purpose="enable the reset"
          aria-label="Type reset to enable Reset to first-use"
          value={typed}
          onType={setTyped}
        />
        <Button type="submit" look="danger" disabled={!resetConfirmed(typed) || isResetting}>
          <RotateCcw aria-hidden className="size-4" />
          {isResetting ? 'Resetting…' : 'Reset to first-use'}
        </Button>
      </form>
    </SettingsSection>
  )
}
