import { errorMessage } from '../shared/errorMessage.ts'
import { escapeAppleScriptString } from './appleScript.ts'
import { isMac } from './hostPlatform.ts'
import { type ChildResult, errorTail, runChild } from './runChild.ts'

export class MoveToTrashError extends Error {
  override name = 'MoveToTrashError'
}

/** Finder moves the file, so that the user can put it back from there. The Mac may first ask whether it may. */
export async function moveToTrash(path: string) {
  if (!isMac()) throw new MoveToTrashError('Moving files to Trash is only available on macOS.')
  const script = `tell application "Finder" to delete POSIX file "${escapeAppleScriptString(path)}"`
  let done: ChildResult
  try {
    done = await runChild('osascript', ['-e', script])
  } catch (error) {
    throw new MoveToTrashError(`Could not launch osascript: ${errorMessage(error)}`)
  }
  const { code, stderr } = done
  if (code !== 0) {
    throw new MoveToTrashError(errorTail(stderr) || `osascript exited with code ${code ?? 'unknown'}`)
  }
}
