/*
 * Puts one context menu around the whole list and finds out at each right click which row was
 * meant. The click may change the selection first; the entries are then made for the row and the
 * ids that go with it. A selection made only by the right click is remembered, so that it can be
 * taken back later.
 */
import { ContextMenu } from 'radix-ui'
import { type MouseEvent, type ReactElement, useEffect, useRef, useState } from 'react'
import { useEdition } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { listedOf } from '../../state/shownList.ts'
import { useMenuChoice } from '../controls/useMenuChoice.ts'
import { shareTargetOf } from '../sharing/shareTarget.ts'
import { rowMenuIds, trackMenuItems } from './clicksAndMenus.ts'
import type { Memo } from './memos.ts'
import { TrackMenuEntries } from './TrackMenuEntries.tsx'

/**
 * A click mostly lands on something inside a row, so this climbs to the nearest element with an
 * id. Beside the rows it gives null.
 */
const rowOf = (target: EventTarget) =>
  target instanceof Element ? target.closest<HTMLElement>('[data-id]') : null

interface RowMenuProps {
  /** The rows of the list, all its pages. */
  memos: readonly Memo[]
  children: ReactElement
}

/** The menu of the right button on the list's rows. The rows share it: thousands of menus would slow the list down. */
export function RowMenu({ memos, children }: RowMenuProps) {
  const { state, dispatch } = useLibrary()
  const edition = useEdition()
  const [row, setRow] = useState<HTMLElement | null>(null)
  const { choose, onCloseAutoFocus } = useMenuChoice(() => row?.focus({ preventScroll: true }))
  /** The row that became the selection by the right button alone. */
  const selectedHere = useRef<string | null>(null)
  const { recordings, selectedIds, activeRecordingId } = state
  // For null the id compared is undefined, which no recording has, so nothing is found.
  const recordingOf = (element: HTMLElement | null) => recordings.find(({ id }) => id === element?.dataset.id)

  // Off the rows, preventing the default keeps both this menu and the browser's from opening. A
  // row already selected leaves the selection alone, so the menu can act on all of it; another row
  // becomes the only one selected.
  const open = (event: MouseEvent) => {
    const element = rowOf(event.target)
    const recording = recordingOf(element)
    if (!recording) event.preventDefault()
    if (recording && !selectedIds.includes(recording.id)) {
      selectedHere.current = recording.id
      dispatch({ type: 'SELECT_ONLY', id: recording.id })
    }
    setRow(element)
  }

  // Such a selection ends when another track opens: Delete means the selection, and would archive the row left behind.
  useEffect(() => {
    // The note is dropped as soon as its row isn't the active recording. The selection is cleared
    // only if it's still that row alone: with b noted, a selection of b and c stays.
    const id = selectedHere.current
    if (id === null || id === activeRecordingId) return
    selectedHere.current = null
    if (selectedIds.length === 1 && selectedIds[0] === id) dispatch({ type: 'CLEAR_SELECTION' })
  }, [activeRecordingId, selectedIds, dispatch])

  // Looked up again at each render, so the menu shows the recording as it is now, and goes away if
  // it's gone from the library.
  const recording = recordingOf(row)
  const listedIds = () => memos.map(({ id }) => id)
  const ids = recording ? rowMenuIds(listedOf(selectedIds, listedIds()), recording.id) : []
  const isSeveral = ids.length > 1
  return (
    <ContextMenu.Root>
      <ContextMenu.Trigger asChild onContextMenu={open}>
        {children}
      </ContextMenu.Trigger>
      {recording && (
        <ContextMenu.Portal>
          <ContextMenu.Content className="menu" onCloseAutoFocus={onCloseAutoFocus}>
            {isSeveral && (
              <>
                <ContextMenu.Label className="menu-label">{ids.length} selected</ContextMenu.Label>
                <ContextMenu.Separator className="menu-line" />
              </>
            )}
            <TrackMenuEntries
              kit={ContextMenu}
              groups={trackMenuItems(recording, ids, edition)}
              recording={recording}
              ids={ids}
              target={shareTargetOf(recording)}
              choose={choose}
            />
            {isSeveral && (
              <>
                <ContextMenu.Separator className="menu-line" />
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
