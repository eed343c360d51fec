import { useState } from 'react'
import { saveSettings } from '../../data/api/settings.ts'
import { useLibrary } from '../../state/library.tsx'
import type { PendingConfirmation } from '../../state/libraryState.ts'
import { notifySettingsSaved } from '../../state/settings.tsx'
import { archive, moveToTrash } from '../../state/trackCommands.ts'
import { ConfirmPrompt } from '../controls/ConfirmPrompt.tsx'
import { archiveBody } from './archiveBody.ts'

const ARCHIVE = { title: archive.label, confirmLabel: archive.label, canBeSilenced: true }

/** The words of a question; null for those that no view asks. */
function wordsOf(question: PendingConfirmation) {
  switch (question.kind) {
    case 'trash_one':
      return { ...ARCHIVE, body: archiveBody(1), above: question.anchor }
    case 'trash_many':
      return { ...ARCHIVE, body: archiveBody(question.ids.length), above: question.anchor }
    case 'trash_file':
      return {
        title: moveToTrash.label,
        body: `Move “${question.title}” to the macOS Trash? Finder can put it back. Its take number isn't used again.`,
        confirmLabel: moveToTrash.label,
        destructive: true,
        canBeSilenced: false,
      }
    default:
      return null
  }
}

/** Asks what the library waits to be told: archive these, move that file to the Trash. */
export function ConfirmationDialog() {
  const { state } = useLibrary()
  const words = state.confirmation && wordsOf(state.confirmation)
  return words && <Question {...words} />
}

/** Gone with its answer, however that was given, so that the next question begins unticked. */
function Question({ canBeSilenced, ...prompt }: NonNullable<ReturnType<typeof wordsOf>>) {
  const { dispatch } = useLibrary()
  const [dontAskAgain, setDontAskAgain] = useState(false)

  const confirm = () => {
    if (dontAskAgain) {
      // Where that can't be saved, the next archive asks again.
      saveSettings({ askBeforeArchiving: false }).then(notifySettingsSaved, () => {})
    }
    dispatch({ type: 'CONFIRM' })
  }

  return (
    <ConfirmPrompt
      {...prompt}
      onCancel={() => dispatch({ type: 'CANCEL_CONFIRM' })}
      onConfirm={confirm}
      extra={
        canBeSilenced && (
          <label className="mt-1 flex h-7 items-center gap-2 justify-self-start text-soft">
            <input
              type="checkbox"
              aria-label="Don't ask again"
              className="accent-accent"
              checked={dontAskAgain}
              onChange={(event) => setDontAskAgain(event.target.checked)}
            />
            Don’t ask again
          </label>
        )
      }
    />
  )
}
