import { useEffect, useState, useSyncExternalStore } from 'react'
import type { PrivateLinkView } from '#shared/privateShare.ts'
import { fetchPrivateLinks } from '../../data/api/privateLinks.ts'
import { BETA_SCOPE } from '../../data/betaScope.ts'
import { PrivateLinkRow } from './PrivateLinkRow.tsx'
import { privateLinkMaking } from './privateLinks.ts'

/** A link without an end can be ended only here, so it brings the list along. */
const isShown = (links: readonly PrivateLinkView[]) =>
  BETA_SCOPE.privateLinksList || links.some(({ lifetime }) => lifetime === 'unlimited')

/** The links that were made of a track and still open it. */
export function NotebookPrivateLinks({ recordingId }: { recordingId: string }) {
  const [links, setLinks] = useState<readonly PrivateLinkView[]>([])
  const [error, setError] = useState<string | null>(null)
  // Read anew when there's one more.
  const isMade = useSyncExternalStore(
    privateLinkMaking.subscribe,
    () => privateLinkMaking.get()?.phase === 'done',
  )

  // biome-ignore lint/correctness/useExhaustiveDependencies: another link may have been made of the same track
  useEffect(() => {
    let isOpen = true
    setError(null)
    fetchPrivateLinks(recordingId).then(
      (read) => isOpen && setLinks(isShown(read) ? read : []),
      () => {},
    )
    return () => {
      isOpen = false
    }
  }, [recordingId, isMade])

  if (links.length === 0) return null
  return (
    <details className="private-links">
      <summary>Private links ({links.length})</summary>
      <ul>
        {links.map((link) => (
          <PrivateLinkRow
            key={link.token}
            link={link}
            onRevoked={() => setLinks((known) => known.filter(({ token }) => token !== link.token))}
            onError={setError}
          />
        ))}
      </ul>
      {error && <p role="alert">{error}</p>}
    </details>
  )
}
