import { ContextMenu } from 'radix-ui'
import { type MouseEvent, type ReactElement, useEffect, useRef, useState } from 'react'
import { useLibrary } from '../../state/library.tsx'
import { rowMenuIds, trackMenuItems } from './panel.ts'

const rowOf = (target: EventTarget) =>
  target instanceof Element ? target.closest<HTMLElement>('[data-id]') : null

/** The menu of the right button on the list's rows. The rows share it: thousands of menus would slow the list down. */
export function RowMenu({ children }: { children: ReactElement }) {
  const { state, dispatch } = useLibrary()
  const [row, setRow] = useState<HTMLElement | null>(null)
  /** What was chosen waits for the row to have the focus again, which the question about it then gives back. */
  const command = useRef<(() => void) | null>(null)
  /** The row that became the selection by the right button alone. */
  const selectedHere = useRef<string | null>(null)
  const { recordings, selectedIds, activeRecordingId } = state
  const menuOf = (element: HTMLElement | null) => {
    const recording = recordings.find(({ id }) => id === element?.dataset.id)
    const ids = recording ? rowMenuIds(selectedIds, recording.id) : []
    return { recording, ids, items: recording ? trackMenuItems(recording, ids) : [] }
  }

  const open = (event: MouseEvent) => {
    const element = rowOf(event.target)
    const { recording, ids, items } = menuOf(element)
    if (items.length === 0 && ids.length < 2) event.preventDefault()
    if (recording && !selectedIds.includes(recording.id)) {
      selectedHere.current = recording.id
      dispatch({ type: 'SELECT_ONLY', id: recording.id })
    }
    setRow(element)
  }

  // Such a selection ends when another track opens: Delete means the selection, and would archive the row left behind.
  useEffect(() => {
    const id = selectedHere.current
    if (id === null || id === activeRecordingId) return
    selectedHere.current = null
    if (selectedIds.length === 1 && selectedIds[0] === id) dispatch({ type: 'CLEAR_SELECTION' })
  }, [activeRecordingId, selectedIds, dispatch])

  const { recording, ids, items } = menuOf(row)
  const isSeveral = ids.length > 1
  return (
    <ContextMenu.Root>
      <ContextMenu.Trigger asChild onContextMenu={open}>
        {children}
      </ContextMenu.Trigger>
      {recording && (
        <ContextMenu.Portal>
          <ContextMenu.Content
            className="menu"
            onCloseAutoFocus={(event) => {
              event.preventDefault()
              row?.focus({ preventScroll: true })
              command.current?.()
              command.current = null
            }}
          >
            {isSeveral && (
              <>
                <ContextMenu.Label className="menu-label">{ids.length} selected</ContextMenu.Label>
                <ContextMenu.Separator className="menu-line" />
              </>
            )}
            {items.map(({ label, Icon, destructive, run }) => (
              <ContextMenu.Item
                key={label}
                className={destructive ? 'menu-item destructive' : 'menu-item'}
                onSelect={() => {
                  command.current = () => run({ state, dispatch }, ids)
                }}
              >
                <Icon aria-hidden className="size-3.5" /> {label}
              </ContextMenu.Item>
            ))}
            {isSeveral && (
              <>
                {items.length > 0 && <ContextMenu.Separator className="menu-line" />}
                <ContextMenu.Item
                  className="menu-item"
                  onSelect={() => dispatch({ type: 'CLEAR_SELECTION' })}
                >
                  Clear selection
                </ContextMenu.Item>
              </>
            )}
          </ContextMenu.Content>
        </ContextMenu.Portal>
      )}
    </ContextMenu.Root>
  )
}
