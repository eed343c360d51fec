/*
 * Holds the wipe back until the confirming word is typed. Submitting the form runs
 * startOverAndReload with the real request, the arming of first use and the page's reload. The
 * typed text, the running flag and the last failure are local state: success ends in a reload that
 * discards them, while a failure unlocks the form for another try.
 */
import { useId, useState } from 'react'
import { requestStartOver } from '../../data/api/app.ts'
import { RefusedError } from '../../data/api/requests.ts'
import { useAppName } from '../../state/edition.tsx'
import { Button } from '../controls/Button.tsx'
import { ConfirmWordField } from '../controls/ConfirmWordField.tsx'
import { DialogFrame } from '../controls/DialogFrame.tsx'
import { Spinner } from '../controls/Spinner.tsx'
import { armFirstUse } from '../firstUse/onboarding.ts'
import { RESET_CONFIRM_WORD, resetConfirmed, startOverAndReload } from './startOver.ts'

/** A refusal that has a code says itself what is to be done. */
const failureOf = (error: unknown) =>
  error instanceof RefusedError && error.code
    ? error.message
    : 'That did not finish. Quit and reopen the app, then try again.'

/** Asks for a typed word, since all that was made of the library goes at once. */
export function StartOverDialog({ onClose }: { onClose: () => void }) {
  const id = useId()
  const appName = useAppName()
  const [typed, setTyped] = useState('')
  // Not reset on success, so the form stays locked until the reload replaces the page.
  const [isRunning, setRunning] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  const canStart = resetConfirmed(typed) && !isRunning

  const start = async () => {
    // Checked here as well as on the button, so that no submit begins a wipe without the word, or
    // a second one beside the first.
    if (!canStart) return
    setRunning(true)
    // An old failure would otherwise read as the outcome of the new try.
    setFailure(null)
    try {
      await startOverAndReload({
        startOver: requestStartOver,
        armFirstUse,
        // Wrapped because `reload` has to be called on `location`; handed over bare, it would
        // throw.
        reload: () => window.location.reload(),
      })
    } catch (error) {
      // The dialog may show just a general sentence, so the actual error is kept in the console.
      console.error('start over failed', error)
      setFailure(failureOf(error))
      setRunning(false)
    }
  }

  // While the wipe runs, the frame gets null for `onClose` and Cancel is disabled, so that the
  // dialog stays to report a failure.
  return (
    <DialogFrame
      role="alertdialog"
      aria-labelledby={`${id}title`}
      aria-describedby={`${id}body`}
      onClose={isRunning ? null : onClose}
    >
      <form
        className="grid gap-3 p-4"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a page, losing the
          // state held here.
          event.preventDefault()
          void start()
        }}
      >
        <h2 id={`${id}title`} className="font-semibold">
          Start over?
        </h2>
        <p id={`${id}body`} className="text-soft select-text">
          This removes everything {appName} has made on this Mac (titles, tags, transcripts, notes and
          settings) and takes you back to setup. Your recordings in Voice Memos and your notes in Apple Notes
          are not touched. The downloaded models stay.
        </p>
        <ConfirmWordField
          word={RESET_CONFIRM_WORD}
          purpose="confirm"
          disabled={isRunning}
          value={typed}
          onType={setTyped}
        />
        {failure !== null && <p role="alert">{failure}</p>}
        <div className="flex justify-end gap-2">
          <Button disabled={isRunning} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" look="danger" disabled={!canStart}>
            {isRunning && <Spinner />}
            Start over
          </Button>
        </div>
      </form>
    </DialogFrame>
  )
}
