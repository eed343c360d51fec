import { useSyncExternalStore } from 'react'
import { onServerContact, serverContact } from '../../data/serverContact.ts'
import { trackKey } from '../../data/trackKey.ts'
import { useAppName } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { refusedWords, shownWords } from '../../state/refusedWords.ts'

/** Words that were left unsaved, for as long as their track is there to be opened. */
function useUnsavedWords() {
  const { recordings } = useLibrary().state
  const refused = useSyncExternalStore(refusedWords.subscribe, refusedWords.get)
  const shown = useSyncExternalStore(shownWords.subscribe, shownWords.get)
  const isLeft = (key: string) => refused.has(key) && key !== shown
  const left = refused.size ? recordings.find((recording) => isLeft(trackKey(recording))) : null
  return left ? `The words you typed aren’t saved yet. To see why, open “${left.title}”.` : null
}

/** Says in the free middle of the bar, where nothing moves for it, that the server is away or didn't keep a change. */
export function ServerNote() {
  const { state, unsaved } = useLibrary()
  const appName = useAppName()
  const unsavedWords = useUnsavedWords()
  const contact = useSyncExternalStore(onServerContact, serverContact)
  const note = unsaved ?? unsavedWords
  return (
    <p
      role="status"
      title={note ?? undefined}
      className="line-clamp-2 min-w-0 flex-1 text-center wrap-anywhere text-small text-soft"
    >
      {contact !== 'lost' && note}
      {contact === 'lost' && `${appName}’s server has stopped. Your changes are saved once it’s back.`}
      {contact === 'back' &&
        !note &&
        state.loadStatus === 'ready' &&
        'The server was restarted. Everything is up to date again.'}
    </p>
  )
}
