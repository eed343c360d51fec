/** Thousands of rows aren't drawn at once, but page by page as the end of the list comes near. */
export const LIST_PAGE_ROWS = 30

/** An open row further down isn't paged to: the list would be slow to draw, and the search is the way there. */
const LIST_PAGE_REACH = 300

/** How many rows to draw so that the open one is among them. */
export function pageLimitFor(openRow: number, limit: number) {
  const toOpenRow = Math.ceil((openRow + 1) / LIST_PAGE_ROWS) * LIST_PAGE_ROWS
  return toOpenRow > LIST_PAGE_REACH ? limit : Math.max(limit, toOpenRow)
}
