import { type ReactNode, useEffect, useId, useRef } from 'react'
import type { DialogAnchor } from '../../lib/placeAbove.ts'
import { isSecondPress } from '../../lib/secondPress.ts'
import { Button } from './Button.tsx'
import { DialogFrame } from './DialogFrame.tsx'

interface ConfirmPromptProps {
  title: string
  body: string
  confirmLabel: string
  /** Takes something away that the app can't bring back. */
  destructive?: boolean
  /** What the question is about; without it the question stands in the middle. */
  above?: DialogAnchor | undefined
  /** Under the body. */
  extra?: ReactNode
  onCancel: () => void
  onConfirm: () => void
}

/** Asks before something is done. The rest of the window waits. */
export function ConfirmPrompt({
  title,
  body,
  confirmLabel,
  destructive = false,
  above,
  extra,
  onCancel,
  onConfirm,
}: ConfirmPromptProps) {
  const id = useId()
  const confirm = useRef<HTMLButtonElement>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another question takes the focus anew
  useEffect(() => confirm.current?.focus(), [title, body])

  return (
    <DialogFrame
      role="alertdialog"
      aria-labelledby={`${id}title`}
      aria-describedby={`${id}body`}
      above={above}
      onClose={onCancel}
    >
      {/* So that Return says yes from the checkbox under the body too. */}
      <form
        className="grid gap-1 p-4"
        onSubmit={(event) => {
          event.preventDefault()
          onConfirm()
        }}
      >
        <h2 id={`${id}title`} className="font-semibold">
          {title}
        </h2>
        <p id={`${id}body`} className="text-soft select-text">
          {body}
        </p>
        {extra}
        <div className="mt-3 flex justify-end gap-2">
          <Button onClick={onCancel}>Cancel</Button>
          <Button
            ref={confirm}
            type="submit"
            look={destructive ? 'danger' : 'main'}
            // Of a double click that asked, the second press may land here.
            onClick={(event) => {
              if (isSecondPress(event)) event.preventDefault()
            }}
          >
            {confirmLabel}
          </Button>
        </div>
      </form>
    </DialogFrame>
  )
}
