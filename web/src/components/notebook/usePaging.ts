import { type RefObject, useEffect, useRef, useState } from 'react'
import { LIST_PAGE_ROWS, pageLimitFor } from './pageLimit.ts'

/** How far beyond the visible rows the next ones are drawn. */
const SENTINEL_MARGIN = '600px 0px'

/**
 * How many rows of a list to draw. More follow as the sentinel, an element behind the last one, comes near; another
 * `listKey` begins with the first page again.
 */
export function usePaging(
  scroller: RefObject<Element | null>,
  listKey: string,
  rows: number,
  openRow: number,
) {
  const firstPage = { listKey, limit: LIST_PAGE_ROWS }
  const [page, setPage] = useState(firstPage)
  if (page.listKey !== listKey) setPage(firstPage)
  const drawn = Math.min(rows, pageLimitFor(openRow, page.limit))

  const sentinel = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!sentinel.current || drawn === rows) return undefined
    const watch = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) {
          setPage({ listKey, limit: drawn + LIST_PAGE_ROWS })
        }
      },
      { root: scroller.current, rootMargin: SENTINEL_MARGIN },
    )
    watch.observe(sentinel.current)
    return () => watch.disconnect()
  }, [scroller, listKey, drawn, rows])

  return { drawn, sentinel }
}
