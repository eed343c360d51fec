/*
 * Shows the app's name and what it's for in a modal DialogFrame. Escape, a press beside it and the
 * Close button all end in the same onClose, and the caller then has to take the dialog away. The
 * ids tie the heading and the text to the dialog as its accessible name and description.
 */
import { useId } from 'react'
import { useAppName } from '../../state/edition.tsx'
import { AppLogo } from '../controls/AppLogo.tsx'
import { Button } from '../controls/Button.tsx'
import { DialogFrame } from '../controls/DialogFrame.tsx'

export function AboutDialog({ onClose }: { onClose: () => void }) {
  const id = useId()
  const appName = useAppName()
  return (
    <DialogFrame aria-labelledby={`${id}title`} aria-describedby={`${id}body`} onClose={onClose}>
      <div className="grid gap-3 p-4">
        <h2 id={`${id}title`} className="flex items-center gap-2 font-semibold">
          <AppLogo className="size-6" />
          About {appName}
        </h2>
        <p id={`${id}body`} className="text-soft select-text">
          {appName} rescues your unsorted ideas from Apple Voice Memos and makes them readable and easier to
          organize.
        </p>
        <Button className="justify-self-end" onClick={onClose}>
          Close
        </Button>
      </div>
    </DialogFrame>
  )
}
