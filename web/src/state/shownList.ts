/** What the notebook lists now, all its pages. */
export type ShownListSnapshot = Readonly<{
  ids: readonly string[]
  /** The row open in the panel: the chosen one, else the first. */
  openId: string | null
  /** The panel has the blank track instead. */
  isBlank: boolean
  /** It lists the Archive. */
  trash: boolean
}>

let shown: ShownListSnapshot | null = null

/** The notebook tells which rows it lists, for the keys that mean them; null when it leaves the screen. */
export function publishShownList(list: ShownListSnapshot | null) {
  shown = list
}

export const shownList = () => shown

/** What is meant by a selection: of the rows that another filter or a search hid the user sees nothing. */
export function listedOf(selectedIds: readonly string[], ids: readonly string[]) {
  const listed = new Set(ids)
  return selectedIds.filter((id) => listed.has(id))
}
