import { type ComponentProps, type ReactNode, useLayoutEffect, useRef } from 'react'
import { mergeClassNames } from '../../lib/classNames.ts'
import type { DialogAnchor } from '../../lib/placeAbove.ts'
import { placeAbove } from '../../lib/placeAbove.ts'
import { isSecondPress } from '../../lib/secondPress.ts'

interface DialogFrameProps extends Omit<ComponentProps<'dialog'>, 'onClose'> {
  /** What the dialog is about; without it the dialog stands in the middle. */
  above?: DialogAnchor | undefined
  /** By Escape or a press beside it. Null while it can't be left. */
  onClose: (() => void) | null
  children: ReactNode
}

/** Lies over the window, which waits. No key that is pressed in it means anything to what is under it. */
export function DialogFrame({ above, onClose, className, children, ...dialog }: DialogFrameProps) {
  const frame = useRef<HTMLDialogElement>(null)

  useLayoutEffect(() => {
    const box = frame.current
    box?.showModal()
    // While it's still in the page: the browser then gives the focus back to where it was.
    return () => box?.close()
  }, [])

  // Each time, since what is in it decides its height.
  useLayoutEffect(() => {
    const box = frame.current
    if (!box || !above) return
    const size = { width: box.offsetWidth, height: box.offsetHeight }
    const { left, top } = placeAbove(above, size, { width: innerWidth, height: innerHeight })
    box.style.margin = `${top}px auto auto ${left}px`
  })

  return (
    <dialog
      {...dialog}
      ref={frame}
      // A click on its plain text would give the focus to the page, and the keys with it.
      tabIndex={-1}
      // Otherwise a second Escape closes it, whatever the first was told.
      closedby={onClose ? 'closerequest' : 'none'}
      className={mergeClassNames(
        'm-auto w-96 max-w-[calc(100vw-16px)] rounded-panel border border-line bg-surface text-text shadow-panel outline-none backdrop:bg-veil',
        className,
      )}
      onKeyDown={(event) => event.stopPropagation()}
      onCancel={(event) => {
        event.preventDefault()
        onClose?.()
      }}
      onMouseDown={(event) => {
        if (event.target !== event.currentTarget) return
        // The press would take the focus that the closing gives back.
        event.preventDefault()
        if (!isSecondPress(event)) onClose?.()
      }}
    >
      {children}
    </dialog>
  )
}
