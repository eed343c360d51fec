import type { ShownListSnapshot } from '../hooks/listKeys.ts'

let shown: ShownListSnapshot | null = null

/** The notebook tells which rows it lists, for the keys that mean them; null when it leaves the screen. */
export function publishShownList(list: ShownListSnapshot | null) {
  shown = list
}

export const shownList = () => shown
