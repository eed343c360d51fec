/*
 * Lets the user write a message with a reply address and sends it. The words live in the
 * supportDraft store, outside the component, while the phase and the last failure are local and
 * start anew with each opening. A submit goes through `send`, which moves from 'writing' to
 * 'sending' and then to 'sent', or back to 'writing' with a failure to show. While it's sending,
 * the fields are locked and the dialog can't be left.
 */
import { useId, useState, useSyncExternalStore } from 'react'
import { SUPPORT_MESSAGE_MAX_CHARS } from '#shared/supportMessage.ts'
import { postSupportMessage } from '../../data/api/app.ts'
import { useOwnEmail } from '../../state/settings.tsx'
import { Button } from '../controls/Button.tsx'
import { DialogFrame } from '../controls/DialogFrame.tsx'
import { Spinner } from '../controls/Spinner.tsx'
import {
  EMAIL_PROBLEM,
  emptySupportDraft,
  SUPPORT_SENT_TEXT,
  type SupportFailure,
  supportDraft,
  supportDraftProblem,
  supportFailureText,
} from './supportForm.ts'

/**
 * Defined outside the component so that it stays the same function: React calls a new ref callback
 * after each render, which would take the focus again.
 */
const takeFocus = (button: HTMLButtonElement | null) => button?.focus()

/** Writes to the makers of the app. */
export function ContactSupportDialog({ onClose }: { onClose: () => void }) {
  const id = useId()
  const ownEmail = useOwnEmail()
  const draft = useSyncExternalStore(supportDraft.subscribe, supportDraft.get)
  const [phase, setPhase] = useState<'writing' | 'sending' | 'sent'>('writing')
  const [failure, setFailure] = useState<SupportFailure | null>(null)
  const { message } = draft
  // The user's own address fills in only while the draft has none. A field that was emptied holds
  // '' and stays empty, since ?? passes over just null and undefined.
  const replyEmail = draft.replyEmail ?? ownEmail ?? ''
  const problem = supportDraftProblem({ message, replyEmail })
  const isSending = phase === 'sending'

  const send = async () => {
    // A busy button is only aria-disabled and still submits the form, so a second sending is
    // stopped here.
    if (problem !== null || isSending) return
    setPhase('sending')
    setFailure(null)
    const reply = await postSupportMessage(message, replyEmail)
    // The draft is emptied only on success; after a failure the words are still there for another
    // try.
    if (reply.ok) emptySupportDraft()
    else setFailure(reply.reason)
    setPhase(reply.ok ? 'sent' : 'writing')
  }

  return (
    <DialogFrame aria-labelledby={`${id}title`} className="w-110" onClose={isSending ? null : onClose}>
      <form
        // The form says itself what's wrong with an address.
        noValidate
        className="grid gap-3 p-4"
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and load a page in place of the
          // app.
          event.preventDefault()
          void send()
        }}
      >
        <h2 id={`${id}title`} className="font-semibold">
          Contact support
        </h2>
        {phase !== 'sent' && (
          <>
            <label className="grid gap-1">
              What’s happening?
              <textarea
                className="field resize-none px-2 py-1"
                rows={7}
                maxLength={SUPPORT_MESSAGE_MAX_CHARS}
                disabled={isSending}
                value={message}
                onChange={(event) => supportDraft.set({ ...draft, message: event.target.value })}
              />
            </label>
            <div className="grid gap-1">
              <label htmlFor={`${id}email`}>Your email, so we can reply</label>
              <input
                id={`${id}email`}
                type="email"
                className="field h-8 px-2"
                disabled={isSending}
                aria-invalid={problem === EMAIL_PROBLEM}
                aria-describedby={`${id}problem`}
                value={replyEmail}
                onChange={(event) => supportDraft.set({ ...draft, replyEmail: event.target.value })}
              />
              <p id={`${id}problem`} className="min-h-4 text-small text-soft">
                {problem === EMAIL_PROBLEM && problem}
              </p>
            </div>
          </>
        )}
        {/* The same one throughout: what a new one holds isn't read out. */}
        <p role="status">{phase === 'sent' ? SUPPORT_SENT_TEXT : failure && supportFailureText(failure)}</p>
        {phase === 'sent' ? (
          <Button ref={takeFocus} className="justify-self-end" onClick={onClose}>
            Close
          </Button>
        ) : (
          <div className="flex justify-end gap-2">
            <Button busy={isSending} onClick={onClose}>
              Cancel
            </Button>
            <Button type="submit" look="main" busy={isSending} disabled={problem !== null}>
              {isSending && <Spinner />}
              {failure && failure !== 'rate_limited' ? 'Try again' : 'Send'}
            </Button>
          </div>
        )}
      </form>
    </DialogFrame>
  )
}
