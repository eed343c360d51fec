import { useSyncExternalStore } from 'react'
import { onServerContact, serverContact } from '../../data/serverContact.ts'
import { useAppName } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'

/** Says in the free middle of the bar, where nothing moves for it, that the server is away or didn't keep a change. */
export function ServerNote() {
  const { state, unsaved } = useLibrary()
  const appName = useAppName()
  const contact = useSyncExternalStore(onServerContact, serverContact)
  return (
    <p
      role="status"
      title={unsaved ?? undefined}
      className="line-clamp-2 min-w-0 flex-1 text-center wrap-anywhere text-small text-soft"
    >
      {contact === 'there' && unsaved}
      {contact === 'lost' && `${appName}’s server has stopped. Your changes are saved once it’s back.`}
      {contact === 'back' &&
        state.loadStatus === 'ready' &&
        'The server was restarted. Everything is up to date again.'}
    </p>
  )
}
