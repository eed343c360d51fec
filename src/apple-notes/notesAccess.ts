import { logger } from '../diagnostics/logger.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import {
  NOTES_ACCESS_SOURCES,
  type NotesAccessSource,
  type NotesAccessStatus,
} from '../shared/notesAccess.ts'
import { AppleNotesAutomationError } from './osascript.ts'
import { listNoteFolders } from './reader.ts'

export type NotesAccessResult =
  { status: 'granted' } | { status: Exclude<NotesAccessStatus, 'granted'>; message: string }

export const notesAccessSource = (value: unknown): NotesAccessSource | 'other' =>
  NOTES_ACCESS_SOURCES.find((source) => source === value) ?? 'other'

/** The first request that Notes gets of the app makes macOS ask the user. This one changes nothing there. */
async function requestAppleNotesIngestAccess(): Promise<NotesAccessResult> {
  try {
    await listNoteFolders()
    return { status: 'granted' }
  } catch (error) {
    const status = error instanceof AppleNotesAutomationError ? error.code : 'failed'
    return { status, message: errorMessage(error) }
  }
}

let lastStatus: NotesAccessStatus | undefined

/** The log tells which screen made macOS ask. One that looks again every few seconds is only heard when the answer changes. */
export async function requestNotesAccessFrom(
  from: NotesAccessSource | 'other',
  probe = requestAppleNotesIngestAccess,
) {
  const isQuiet = from === 'wizard-recheck'
  if (!isQuiet) logger.info('apple_notes.access_requested', { from })
  const result = await probe()
  const { status } = result
  if (!isQuiet || status !== lastStatus) logger.info('apple_notes.access_result', { from, status })
  lastStatus = status
  return result
}
