/*
 * Lets an editor publish the edited help, roll it back, or return to the built-in help. The outer
 * component fetches the publishing state and renders nothing until it has one; then it shows
 * either a form for the key or the publishing controls. Both hand their requests to one shared
 * runner, which disables the controls, reports the outcome and has the state fetched again. So the
 * controls don't change the state themselves but wait for the next fetch to show what came of it.
 */
import { type MouseEvent, type ReactNode, useEffect, useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { HelpPublishState } from '#shared/helpEditing.ts'
import {
  clearPublishedHelpWords,
  fetchHelpPublishState,
  publishHelpToVersion,
  rollBackHelpWords,
  saveHelpPublishKey,
} from '../../data/api/helpEditing.ts'
import { isSecondPress } from '../../lib/secondPress.ts'
import { Button } from '../controls/Button.tsx'
import { liveHelpLine, publishConfirmLine } from './helpPublishWords.ts'

/** Says at the end what was done, or what went wrong. */
type Run = (action: () => Promise<void>, done: string) => Promise<void>

interface PublishingProps {
  state: HelpPublishState
  run: Run
}

/** A pressed button goes away or is disabled, and the focus with it: the next key would be for the list of recordings. */
function keepFocus({ target, currentTarget }: MouseEvent<HTMLElement>) {
  // The section can take the focus because of its tabIndex of -1. Clicks on the key field or on
  // plain text are left alone, or nobody could type there.
  if (target instanceof Element && target.closest('button')) currentTarget.focus()
}

/** Puts the edited help before everyone on this version, and takes it back. Each save may change what there is to publish. */
export function HelpPublish({ saves }: { saves: number }) {
  const [state, setState] = useState<HelpPublishState | null>(null)
  const [isBusy, setBusy] = useState(false)
  // Its number is never shown; counting up is what makes the effect below fetch again.
  const [actions, setActions] = useState(0)
  const [outcome, setOutcome] = useState<{ text: string; failed: boolean } | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: an action may have changed it, too
  useEffect(() => {
    // Saves and actions can follow each other faster than the replies come. A reply to an earlier
    // request is dropped, so it can't overwrite a newer state.
    let isLatest = true
    void fetchHelpPublishState().then((found) => {
      // If nothing was found, the last known state stays on screen.
      if (isLatest && found) setState(found)
    })
    return () => {
      isLatest = false
    }
  }, [saves, actions])
  if (!state) return null

  // A rejected action becomes an outcome, so the promise returned here still resolves. What
  // callers chain to it therefore runs after a failure, too.
  const run: Run = async (action, done) => {
    setBusy(true)
    setOutcome(null)
    setOutcome(
      await action().then(
        () => ({ text: done, failed: false }),
        (error: unknown) => ({ text: errorMessage(error), failed: true }),
      ),
    )
    setBusy(false)
    // Counts after a failure as well, so the state is fetched again either way.
    setActions((count) => count + 1)
  }
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: a key that presses a button clicks it, too
    <section
      aria-label="Publishing"
      tabIndex={-1}
      className="grid gap-2 border-t border-line p-3 outline-none"
      onClick={keepFocus}
    >
      <fieldset disabled={isBusy} className="grid gap-2">
        {state.keySet ? <Published state={state} run={run} /> : <KeyForm run={run} />}
      </fieldset>
      <p
        role={outcome?.failed ? 'alert' : 'status'}
        className="text-small font-medium select-text empty:hidden"
      >
        {outcome?.text}
      </p>
    </section>
  )
}

function KeyForm({ run }: Pick<PublishingProps, 'run'>) {
  const [key, setKey] = useState('')
  return (
    <form
      className="flex gap-2"
      onSubmit={(event) => {
        event.preventDefault()
        // Runs after either outcome, so the typed key doesn't stay in the field.
        void run(() => saveHelpPublishKey(key), 'Publishing key saved.').then(() => setKey(''))
      }}
    >
      <input
        type="password"
        aria-label="Publishing key"
        placeholder="Publishing key"
        autoComplete="off"
        className="field h-8 min-w-0 flex-1 px-2"
        value={key}
        onChange={(event) => setKey(event.target.value)}
      />
      <Button type="submit" disabled={!key.trim()}>
        Save
      </Button>
    </form>
  )
}

/** The way back gets the focus, so that Return pressed by habit publishes nothing. */
const takeFocus = (button: HTMLElement | null) => button?.focus()

function Published({ state, run }: PublishingProps) {
  const { version, changed, live, liveError } = state
  // Publishing takes two steps: the first button only asks, and the one under the question
  // publishes.
  const [isAsking, setAsking] = useState(false)
  const publish = () => run(() => publishHelpToVersion(version), `Published to ${version}.`)
  if (isAsking) {
    return (
      <>
        <p className="text-small text-pretty">{publishConfirmLine(version, changed)}</p>
        <div className="flex gap-2">
          <Button
            look="main"
            onClick={(event) => {
              // The question stays, disabled, while publishing runs, and goes away whether or not
              // it worked. The outcome is shown outside this component and so outlasts it.
              if (!isSecondPress(event)) void publish().then(() => setAsking(false))
            }}
          >
            Publish
          </Button>
          <Button ref={takeFocus} onClick={() => setAsking(false)}>
            Cancel
          </Button>
        </div>
      </>
    )
  }
  // An error about the live help takes the place of the line describing it. With no changes there
  // is nothing to publish, and the two ways back appear only while something published is current.
  return (
    <>
      <p className="text-small text-pretty text-soft">{liveError ?? liveHelpLine(state)}</p>
      <Button className="justify-self-start" disabled={changed === 0} onClick={() => setAsking(true)}>
        Publish to everyone on {version}…
      </Button>
      <div className="-mx-2 flex flex-wrap">
        {live?.current != null && (
          <>
            <Step onTake={() => run(rollBackHelpWords, 'Rolled back.')}>Roll back</Step>
            <Step onTake={() => run(clearPublishedHelpWords, 'Back to the built-in help.')}>
              Back to the built-in help
            </Step>
          </>
        )}
        <Step onTake={() => run(() => saveHelpPublishKey(''), 'Publishing key forgotten.')}>Forget key</Step>
      </div>
    </>
  )
}

/**
 * The promise can be let go here because each action passed in goes through the runner, which
 * reports failures itself.
 */
const Step = ({ onTake, children }: { onTake: () => Promise<void>; children: ReactNode }) => (
  <button type="button" className="nb-btn size-sm" onClick={() => void onTake()}>
    {children}
  </button>
)
