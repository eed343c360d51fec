import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { openWorkbenchIndex } from '../src/database/open.ts'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'

/** A new library index for the running test, gone when it ends. */
export function openTestIndex() {
  const folder = makeTempFolder('pellucrane-index-')
  const index = openWorkbenchIndex(join(folder, 'index.sqlite'))
  onTestFinished(() => {
    index.close()
    removeFolder(folder)
  })
  return index
}
