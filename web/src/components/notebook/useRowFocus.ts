import { type FocusEvent, type RefObject, useLayoutEffect, useRef } from 'react'
import { scrollToRow } from '../../lib/scrollToRow.ts'

const rowIn = (list: HTMLElement | null, id: string | null) =>
  id === null ? null : list?.querySelector<HTMLElement>(`[data-id="${CSS.escape(id)}"]`)

/** Keeps the open row in sight, and a focus that is in the list on it. */
export function useRowFocus(list: RefObject<HTMLElement | null>, openId: string | null) {
  const focused = useRef<Element | null>(null)

  // The arrow keys move the open row.
  useLayoutEffect(() => {
    const row = rowIn(list.current, openId)
    // Under the pointer nothing moves.
    if (!row?.matches(':hover')) scrollToRow(row)
    if (document.activeElement?.matches('[data-id]')) row?.focus({ preventScroll: true })
  }, [list, openId])

  // A row that leaves the list, by Delete say, would leave the focus to the page. So would the button under the rows.
  useLayoutEffect(() => {
    const isLost = document.activeElement === document.body && focused.current?.isConnected === false
    if (!isLost) return
    const row = rowIn(list.current, openId) ?? list.current?.querySelector<HTMLElement>('[data-id]')
    row?.focus({ preventScroll: true })
  })

  return {
    onFocus: ({ target }: FocusEvent) => {
      focused.current = target
    },
  }
}
