/*
 * Shows a private link from the moment it is being made until it is closed, in one of two shapes:
 * a small box beside the running window, or a modal frame that takes the focus. `useGoesOnBeside`
 * picks the shape when the making starts and again when it ends, and both shapes share the same
 * heading, outcome and Close button. The state lives in `privateLinkMaking`: closing sets it to
 * null, and a successful copy writes `copied` back into it, so the tick comes from the store and
 * not from the component.
 */
import { Check, Copy } from 'lucide-react'
import { useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import { copyTextInPage } from '../../lib/copyTextInPage.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { isTypingTarget } from '../../state/listKeys.ts'
import { useHasName } from '../../state/settings.tsx'
import { Button } from '../controls/Button.tsx'
import { DialogFrame } from '../controls/DialogFrame.tsx'
import { takeHoldsMicrophone } from '../recording/recordingOwner.ts'
import { useTakeRecorder } from '../recording/TakeRecorderProvider.tsx'
import { describeRangeShort, LIFETIME_WORDS } from './linkWords.ts'
import { type PrivateLinkMaking, privateLinkMaking } from './privateLinks.ts'
import { partOf, type ShareTarget } from './shareTarget.ts'

function subtitleOf(target: ShareTarget) {
  // Falsy when the target isn't a clip or has no part to tell; then the title stands alone,
  // without a range behind it.
  const clip = target.isClip && partOf(target)
  return clip ? `${target.title}, ${describeRangeShort(clip)}` : target.title
}

/**
 * Whether the window goes on beside the dialog, as it does while a link is made. When that comes, it mustn't take the next
 * letters from somebody who types, nor the Stop from a recording.
 */
function useGoesOnBeside(isCreating: boolean) {
  const { phase } = useTakeRecorder()
  // Starts as true so that the first render can't open a modal frame before anything has been
  // decided.
  const [goesOn, setGoesOn] = useState(true)
  // Looks at the recording and at the focused element at the moment it is called. Neither is a
  // dependency of the effect below, so a recording that stops later doesn't by itself turn the box
  // into a modal.
  const decide = useStableCallback((isCreating: boolean) =>
    setGoesOn(isCreating || takeHoldsMicrophone(phase) || isTypingTarget(document.activeElement)),
  )
  // A layout effect runs before the browser paints, so when the link is done the user doesn't
  // first see the box flash up and then the frame.
  useLayoutEffect(() => decide(isCreating), [isCreating, decide])
  return goesOn
}

/** A link that is being made, then the link itself. */
export function PrivateLinkDialog({ making }: { making: PrivateLinkMaking }) {
  const id = useId()
  const { target, lifetime, phase } = making
  const hasName = useHasName()
  const { label, explanation } = LIFETIME_WORDS[lifetime]
  const isCreating = phase === 'creating'
  const close = () => privateLinkMaking.set(null)
  const closeButton = useRef<HTMLButtonElement>(null)
  const isBeside = useGoesOnBeside(isCreating)
  // Runs again when the shape changes. The box beside the window leaves the focus where it is;
  // once the frame is up, Enter or Space closes it.
  useEffect(() => {
    if (!isBeside) closeButton.current?.focus()
  }, [isBeside])

  const heading = (
    <header>
      <h2 id={id} className="font-semibold">
        Share private link
      </h2>
      <p className="truncate text-soft" title={target.title}>
        {subtitleOf(target)}
      </p>
    </header>
  )
  const outcome = (
    <>
      {phase === 'done' && <MadeLink making={making} />}
      {phase === 'error' && (
        <p role="alert" className="select-text">
          {making.error}
        </p>
      )}
    </>
  )
  const closing = (
    <Button ref={closeButton} className="justify-self-end" onClick={close}>
      Close
    </Button>
  )
  // While the link is being made this shape has no Close button, since `closing` takes the place
  // of the status text when that has ended, be it well or with an error.
  if (isBeside) {
    return (
      <div role="dialog" aria-labelledby={id} className="link-beside">
        {heading}
        {outcome}
        {isCreating ? (
          <>
            <p>{label}</p>
            <p role="status" className="text-soft">
              Encrypting and uploading…
            </p>
          </>
        ) : (
          closing
        )}
      </div>
    )
  }
  return (
    <DialogFrame aria-labelledby={id} className="w-110" onClose={close}>
      <div className="grid grid-cols-1 gap-3 p-4">
        {heading}
        {outcome}
        {phase === 'done' && (
          <p className="text-soft">
            <span className="text-text">{label}</span> — {explanation}
          </p>
        )}
        {phase === 'done' && !hasName && (
          <p className="text-soft">
            Add your name and website in Settings › Profile to show them on your links.
          </p>
        )}
        {closing}
      </div>
    </DialogFrame>
  )
}

function MadeLink({ making }: { making: Extract<PrivateLinkMaking, { phase: 'done' }> }) {
  const { link, copied } = making
  const copy = async () => {
    // Marked as copied when the copying worked; otherwise the store keeps what it had. Selecting
    // the field on focus still lets the user copy by hand.
    if (await copyTextInPage(link)) privateLinkMaking.set({ ...making, copied: true })
  }
  const CopyIcon = copied ? Check : Copy
  return (
    <div className="made-link">
      <div className="flex grow gap-2">
        <input
          type="text"
          readOnly
          aria-label="Private link"
          className="field h-8 min-w-0 grow px-2"
          value={link}
          onFocus={({ currentTarget }) => currentTarget.select()}
          onClick={copy}
        />
        <Button aria-label="Copy link" title="Copy link" className="w-8 px-0" onClick={copy}>
          <CopyIcon aria-hidden className="size-4" />
        </Button>
      </div>
      <p role="status" className="min-h-5 text-soft">
        {copied && (
          <>
            <a
              aria-label="Open the link"
              className="text-accent underline"
              href={link}
              target="_blank"
              rel="noreferrer"
            >
              Link
            </a>{' '}
            copied
          </>
        )}
      </p>
    </div>
  )
}
