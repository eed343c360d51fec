import { AppleNotesAutomationError, runJxa } from './osascript.ts'
import { LIST_FOLDERS_SCRIPT } from './readerScripts.ts'

const OUTPUT_CHARS = 200

/** As "Account / Folder", in the order of Notes. */
export async function listNoteFolders() {
  const output = await runJxa(LIST_FOLDERS_SCRIPT, { action: 'list Apple Notes folders' })
  try {
    return JSON.parse(output) as string[]
  } catch {
    throw new AppleNotesAutomationError(
      'failed',
      `Invalid JSON while trying to list folders: ${output.slice(0, OUTPUT_CHARS)}`,
    )
  }
}
