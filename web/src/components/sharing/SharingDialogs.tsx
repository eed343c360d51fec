/*
 * Mounts the private link dialog and the Reddit dialog while their stores hold a value. Whoever
 * sets a store opens its dialog, and setting it to null closes it; the two are independent of each
 * other.
 */
import { useSyncExternalStore } from 'react'
import { PrivateLinkDialog } from './PrivateLinkDialog.tsx'
import { privateLinkMaking } from './privateLinks.ts'
import { RedditShareDialog } from './RedditShareDialog.tsx'
import { redditTarget } from './shareCommands.ts'

/** What the menus of a track open to hand it on. */
export function SharingDialogs() {
  const making = useSyncExternalStore(privateLinkMaking.subscribe, privateLinkMaking.get)
  const target = useSyncExternalStore(redditTarget.subscribe, redditTarget.get)
  return (
    <>
      {making && <PrivateLinkDialog making={making} />}
      {target && <RedditShareDialog target={target} onClose={() => redditTarget.set(null)} />}
    </>
  )
}
