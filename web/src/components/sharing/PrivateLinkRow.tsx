/*
 * Shows one private link with its heading, a copy button, a two-step way to revoke it and the
 * listens it had. The row holds just its own button states; errors go up through `onError`, and a
 * finished revocation through `onRevoked`, upon which the parent is expected to drop the row.
 */
import { Check, Copy } from 'lucide-react'
import { useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { PrivateLinkView } from '#shared/privateShare.ts'
import { revokeLinkByToken } from '../../data/api/privateLinks.ts'
import { copyTextInPage } from '../../lib/copyTextInPage.ts'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { listensLabel, listensNewestFirst, listenTime, privateLinkHeading } from './linkWords.ts'

interface PrivateLinkRowProps {
  link: PrivateLinkView
  onRevoked: () => void
  /** Null when it's tried again. */
  onError: (error: string | null) => void
}

export function PrivateLinkRow({ link, onRevoked, onError }: PrivateLinkRowProps) {
  // Stays true once a copy has worked: a later attempt that fails falls back to the former value
  // instead of taking the tick away.
  const [isCopied, setCopied] = useState(false)
  // Goes from 'no' to 'asked' with the first click, then to 'yes' while the request runs. Keep
  // leads back to 'no', but is disabled during 'yes', as is the button that confirms.
  const [revoking, setRevoking] = useState<'no' | 'asked' | 'yes'>('no')
  const isRevoking = revoking === 'yes'

  const revoke = async () => {
    onError(null)
    setRevoking('yes')
    try {
      await revokeLinkByToken(link.token)
      // The state stays 'yes' here, so the buttons can't be used again before the parent removes
      // the row.
      onRevoked()
    } catch (error) {
      onError(errorMessage(error))
      // Back to the first step, so another try has to be confirmed anew.
      setRevoking('no')
    }
  }

  const CopyIcon = isCopied ? Check : Copy
  return (
    <li>
      <p>{privateLinkHeading(link)}</p>
      <div className="flex gap-1">
        <NotebookButton
          variant="tool"
          size="sm"
          title="Copy link"
          onClick={async () => setCopied((await copyTextInPage(link.link)) || isCopied)}
        >
          <CopyIcon aria-hidden className="size-3.5" /> {isCopied ? 'Copied' : 'Copy'}
        </NotebookButton>
        {revoking === 'no' ? (
          <NotebookButton
            variant="tool"
            size="sm"
            title="Turn this link off; its audio and listens are deleted"
            onClick={() => setRevoking('asked')}
          >
            Revoke
          </NotebookButton>
        ) : (
          <>
            <NotebookButton
              variant="tool"
              size="sm"
              className="destructive"
              disabled={isRevoking}
              onClick={revoke}
            >
              {isRevoking ? 'Revoking…' : 'Revoke for good'}
            </NotebookButton>
            <NotebookButton variant="tool" size="sm" disabled={isRevoking} onClick={() => setRevoking('no')}>
              Keep
            </NotebookButton>
          </>
        )}
      </div>
      <Listens link={link} />
    </li>
  )
}

function Listens({ link: { listens, log } }: { link: PrivateLinkView }) {
  if (log.length === 0) return <p className="text-faint">{listensLabel(listens)}</p>
  // The log may hold fewer entries than were counted: with `listens` at 120 and 100 entries, the
  // summary says 120 and the note below the list says that the most recent 100 are shown. A null
  // count gets no such note.
  return (
    <details>
      <summary>{listensLabel(listens)}</summary>
      <ul>
        {listensNewestFirst(log).map(({ at, ip }) => (
          <li key={`${at} ${ip}`}>
            {listenTime(at)} · {ip}
          </li>
        ))}
      </ul>
      {listens !== null && listens > log.length && <p>The most recent {log.length} are shown.</p>}
    </details>
  )
}
