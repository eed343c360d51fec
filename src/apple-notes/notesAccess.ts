import { logger } from '../diagnostics/logger.ts'
import { isMac } from '../runtime/hostPlatform.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import {
  NOTES_ACCESS_SOURCES,
  type NotesAccessSource,
  type NotesAccessStatus,
} from '../shared/notesAccess.ts'
import { AppleNotesAutomationError, runAppleScript } from './osascript.ts'
import { listNoteFolders } from './reader.ts'
import { PROBE_NOTES_SCRIPT } from './writerScripts.ts'

export type NotesAccessResult =
  { status: 'granted' } | { status: Exclude<NotesAccessStatus, 'granted'>; message: string }

export const notesAccessSource = (value: unknown): NotesAccessSource | 'other' =>
  NOTES_ACCESS_SOURCES.find((source) => source === value) ?? 'other'

/** The first request that Notes gets of the app makes macOS ask the user. */
async function accessBy(request: () => Promise<unknown>): Promise<NotesAccessResult> {
  try {
    await request()
    return { status: 'granted' }
  } catch (error) {
    const status = error instanceof AppleNotesAutomationError ? error.code : 'failed'
    return { status, message: errorMessage(error) }
  }
}

/** Changes nothing in Notes. */
const requestAppleNotesIngestAccess = () => accessBy(listNoteFolders)

/** Has macOS ask whether the app may write notes. Notes is asked for its name alone. */
export async function requestAppleNotesAccess(): Promise<NotesAccessResult> {
  if (!isMac()) {
    const message = 'Sending transcripts to Apple Notes is only available on macOS.'
    return { status: 'unsupported', message }
  }
  return accessBy(() => runAppleScript(PROBE_NOTES_SCRIPT, [], { action: 'create the note in Apple Notes' }))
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
