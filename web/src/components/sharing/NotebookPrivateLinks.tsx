import { useEffect, useState, useSyncExternalStore } from 'react'
import type { PrivateLinkView } from '#shared/privateShare.ts'
import { fetchPrivateLinks } from '../../data/api/privateLinks.ts'
import { PrivateLinkRow } from './PrivateLinkRow.tsx'
import { privateLinkMaking } from './privateLinks.ts'

/** The links that were made of a track and still open it. */
export function NotebookPrivateLinks({ recordingId }: { recordingId: string }) {
  const [links, setLinks] = useState<readonly PrivateLinkView[]>([])
  const [error, setError] = useState<string | null>(null)
  // Read anew once a dialog closes that has made one more.
  const isMaking = useSyncExternalStore(privateLinkMaking.subscribe, () => privateLinkMaking.get() !== null)

  useEffect(() => {
    if (isMaking) return undefined
    let isShown = true
    setError(null)
    fetchPrivateLinks(recordingId).then(
      (read) => isShown && setLinks(read),
      () => {},
    )
    return () => {
      isShown = false
    }
  }, [recordingId, isMaking])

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
