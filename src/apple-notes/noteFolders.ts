import { currentProduct, PRODUCTS } from '../app/product.ts'

/** Where each product writes its notes in Apple Notes. */
export const APPLE_NOTES_EXPORT_FOLDER = currentProduct().displayName

/** The folders of both products. None is read back in, or one would take what the other wrote for the user's own notes. */
export const EXPORT_FOLDERS: readonly string[] = Object.values(PRODUCTS).map(({ displayName }) => displayName)

export const FOLDER_SEPARATOR = ' / '

/** How people choose a folder, and where a note is said to lie. A folder within another is named without that one. */
export const folderLabel = (account: string, folder: string) => account + FOLDER_SEPARATOR + folder

/** The folder's own name. A text without an account is one already. */
export function folderNameOf(label: string) {
  const end = label.indexOf(FOLDER_SEPARATOR)
  return end < 0 ? label : label.slice(end + FOLDER_SEPARATOR.length)
}
