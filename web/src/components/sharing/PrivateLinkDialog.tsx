import { Check, Copy } from 'lucide-react'
import { useEffect, useId, useRef } from 'react'
import { copyTextInPage } from '../../lib/copyTextInPage.ts'
import { useHasName } from '../../state/settings.tsx'
import { Button } from '../controls/Button.tsx'
import { DialogFrame } from '../controls/DialogFrame.tsx'
import { describeRangeShort, LIFETIME_WORDS } from './linkWords.ts'
import { type PrivateLinkMaking, privateLinkMaking } from './privateLinks.ts'
import { partOf, type ShareTarget } from './shareTarget.ts'

function subtitleOf(target: ShareTarget) {
  const clip = target.isClip && partOf(target)
  return clip ? `${target.title}, ${describeRangeShort(clip)}` : target.title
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
  useEffect(() => {
    if (!isCreating) closeButton.current?.focus()
  }, [isCreating])

  return (
    <DialogFrame aria-labelledby={id} className="w-110" onClose={isCreating ? null : close}>
      <div className="grid grid-cols-1 gap-3 p-4">
        <header>
          <h2 id={id} className="font-semibold">
            Share private link
          </h2>
          <p className="truncate text-soft" title={target.title}>
            {subtitleOf(target)}
          </p>
        </header>
        {phase === 'done' && <MadeLink making={making} />}
        {phase === 'error' ? (
          <p role="alert" className="select-text">
            {making.error}
          </p>
        ) : (
          <p className="text-soft">
            <span className="text-text">{label}</span>
            {phase === 'done' && <> — {explanation}</>}
          </p>
        )}
        {phase === 'done' && !hasName && (
          <p className="text-soft">
            Add your name and website in Settings › Profile to show them on your links.
          </p>
        )}
        {isCreating ? (
          <p role="status" className="flex h-8 items-center text-soft">
            Encrypting and uploading…
          </p>
        ) : (
          <Button ref={closeButton} className="justify-self-end" onClick={close}>
            Close
          </Button>
        )}
      </div>
    </DialogFrame>
  )
}

function MadeLink({ making }: { making: Extract<PrivateLinkMaking, { phase: 'done' }> }) {
  const { link, copied } = making
  const copy = async () => {
    if (await copyTextInPage(link)) privateLinkMaking.set({ ...making, copied: true })
  }
  const CopyIcon = copied ? Check : Copy
  return (
    <div className="grid gap-1">
      <div className="flex gap-2">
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
