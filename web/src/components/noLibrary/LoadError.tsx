import { useLibrary } from '../../state/library.tsx'
import { Button } from '../controls/Button.tsx'
import { loadErrorText } from './loadErrorText.ts'
import { Notice } from './Notice.tsx'

/** The store asks again by itself too; the button is for those who can't wait. */
export function LoadError() {
  const { state, reload } = useLibrary()
  return (
    <Notice
      heading="Couldn’t load Voice Memos"
      actions={
        <Button look="main" onClick={reload}>
          Retry
        </Button>
      }
    >
      <p className="break-words">{loadErrorText(state.loadError)}</p>
      <p className="mt-2 text-small text-faint">
        In a development checkout, start the server with <code>npm start</code>, then retry.
      </p>
    </Notice>
  )
}
