import { type ReactNode, useEffect, useId, useLayoutEffect, useRef } from 'react'
import type { DialogAnchor } from '../../lib/placeAbove.ts'
import { placeAbove } from '../../lib/placeAbove.ts'
import { isSecondPress } from '../../lib/secondPress.ts'
import { Button } from './Button.tsx'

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
  const dialog = useRef<HTMLDialogElement>(null)
  const confirm = useRef<HTMLButtonElement>(null)

  useLayoutEffect(() => {
    const box = dialog.current
    box?.showModal()
    // While it's still in the page: the browser then gives the focus back to where it was.
    return () => box?.close()
  }, [])

  // Each time, since the body and what is under it decide its height.
  useLayoutEffect(() => {
    const box = dialog.current
    if (!box || !above) return
    const size = { width: box.offsetWidth, height: box.offsetHeight }
    const { left, top } = placeAbove(above, size, { width: innerWidth, height: innerHeight })
    box.style.margin = `${top}px auto auto ${left}px`
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: another question takes the focus anew
  useEffect(() => confirm.current?.focus(), [title, body])

  return (
    <dialog
      ref={dialog}
      role="alertdialog"
      aria-labelledby={`${id}title`}
      aria-describedby={`${id}body`}
      className="m-auto w-96 max-w-[calc(100vw-16px)] rounded-panel border border-line bg-surface text-text shadow-panel backdrop:bg-veil"
      // Escape, where nothing else has taken it.
      onCancel={(event) => {
        event.preventDefault()
        onCancel()
      }}
      onMouseDown={(event) => {
        if (event.target !== event.currentTarget) return
        // The press would take the focus that the closing gives back.
        event.preventDefault()
        if (!isSecondPress(event)) onCancel()
      }}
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
    </dialog>
  )
}
