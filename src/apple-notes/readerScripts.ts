import { currentProduct } from '../app/product.ts'

/** What the app writes itself lies in the second one. */
const SKIPPED_FOLDER_NAMES = ['Recently Deleted', currentProduct().displayName]

/**
 * Visits the folders of every account, and theirs one level deep. Whatever doesn't answer is passed over, but for Notes
 * itself.
 */
const WALK_FOLDERS_JS = `
const SKIPPED = ${JSON.stringify(SKIPPED_FOLDER_NAMES)}

function attempt(read) {
  try {
    return read()
  } catch (error) {
    return null
  }
}

function eachFolder(notes, visit) {
  for (const account of notes.accounts()) {
    const accountName = attempt(() => account.name())
    if (accountName === null) continue
    const visitUnlessSkipped = (folder) => {
      const name = attempt(() => folder.name())
      if (name === null || SKIPPED.includes(name)) return false
      visit(accountName + ' / ' + name)
      return true
    }
    for (const folder of attempt(() => account.folders()) ?? []) {
      if (!visitUnlessSkipped(folder)) continue
      for (const inner of attempt(() => folder.folders()) ?? []) visitUnlessSkipped(inner)
    }
  }
}
`

export const LIST_FOLDERS_SCRIPT = `${WALK_FOLDERS_JS}
const labels = []
eachFolder(Application('Notes'), (label) => labels.push(label))
JSON.stringify(labels)
`
