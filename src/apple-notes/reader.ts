import { mkdirSync } from 'node:fs'
import { logger } from '../diagnostics/logger.ts'
import { audioDirForNote } from '../library/sources/noteAudioFacts.ts'
import { EXPORT_FOLDERS, folderNameOf } from './noteFolders.ts'
import { AppleNotesAutomationError, callJxa, runJxa } from './osascript.ts'
import {
  FETCH_BODIES_SCRIPT,
  LIST_FOLDERS_SCRIPT,
  LIST_NOTES_SCRIPT,
  SAVE_ATTACHMENTS_SCRIPT,
  SHOW_NOTE_SCRIPT,
} from './readerScripts.ts'

export interface NoteSummary {
  id: string
  /** Empty when Notes gives none, like the dates. */
  name: string
  modificationDate: string
  creationDate: string
  attachmentNames: string[]
  /** "<account> / <folder>" */
  folder: string
}

export interface NoteListing {
  notes: NoteSummary[]
  /** The folders whose notes are all listed, or passed over by the filter. */
  reached: string[]
  /** The notes that the user has deleted, as long as Notes keeps them. */
  deleted: string[]
  /** What didn't answer, in words for the log. */
  unread: string[]
}

export interface NoteBody {
  id: string
  bodyHtml: string
  plaintext: string
}

interface SavedAttachment {
  name: string
  path: string
  /** It was there already. */
  skipped: boolean
}

const OUTPUT_CHARS = 200
/** The system limits the length of a command, and a library may have thousands of ids. */
const SCRIPT_BYTES = 100_000
const NOTE_ID_CHARS = 12
const ERROR_CHARS = 400

/** What the script answers; the action names it in a failure of Notes, the aim in an answer that can't be read. */
async function ask<Answer>(script: string, action: string, aim = action, signal?: AbortSignal) {
  const output = await runJxa(script, { action, signal })
  try {
    return JSON.parse(output) as Answer
  } catch {
    throw new AppleNotesAutomationError(
      'failed',
      `Invalid JSON while trying to ${aim}: ${output.slice(0, OUTPUT_CHARS)}`,
    )
  }
}

/** Unlike every other question this one doesn't open Notes. */
export const isNotesOpen = (signal?: AbortSignal) =>
  ask<boolean>("Application('Notes').running()", 'see whether Apple Notes is open', undefined, signal)

/** As "Account / Folder", each once, in the order of Notes. */
export const listNoteFolders = () =>
  ask<string[]>(LIST_FOLDERS_SCRIPT, 'list Apple Notes folders', 'list folders')

/** All notes without their words, but for those that the app wrote; of one folder of any account when it's named. */
export async function listNotes(folder: string | null, signal?: AbortSignal): Promise<NoteListing> {
  const name = folderNameOf(folder?.trim() ?? '')
  if (EXPORT_FOLDERS.includes(name)) {
    throw new AppleNotesAutomationError(
      'failed',
      `The "${name}" folder is reserved for Pellucrane exports and cannot be used as an ingest source.`,
    )
  }
  return ask(
    callJxa(LIST_NOTES_SCRIPT, name),
    name ? `list notes in folder "${name}"` : 'list notes in every Apple Notes folder',
    name ? `list notes in "${name}"` : 'list notes',
    signal,
  )
}

/** As few runs as the length of a command allows, each with its share of the ids in their order. */
function inRuns(ids: readonly string[]) {
  const runs: string[][] = []
  let left = 0
  for (const id of ids) {
    const bytes = Buffer.byteLength(JSON.stringify(id)) + 1
    if (runs.length === 0 || bytes > left) {
      runs.push([])
      left = SCRIPT_BYTES - Buffer.byteLength(callJxa(FETCH_BODIES_SCRIPT)) - 1
    }
    runs.at(-1)?.push(id)
    left -= bytes
  }
  return runs
}

function logFailure(event: string, noteId: string, error: string) {
  logger.warn(event, { note: noteId.slice(-NOTE_ID_CHARS), error: error.slice(0, ERROR_CHARS) })
}

/** The words of these notes. Those that can't be read are missing. */
export async function fetchNoteBodies(ids: readonly string[], signal?: AbortSignal) {
  const bodies: NoteBody[] = []
  for (const run of inRuns(ids)) {
    const answers = await ask<(NoteBody | { id: string; error: string })[]>(
      callJxa(FETCH_BODIES_SCRIPT, ...run),
      'fetch Apple Notes bodies',
      'fetch note bodies',
      signal,
    )
    for (const answer of answers) {
      if ('error' in answer) logFailure('apple_notes.body_unread', answer.id, answer.error)
      else bodies.push(answer)
    }
  }
  return bodies
}

/** Brings Notes to the front with this note. False when Notes doesn't have it. */
export async function showNoteInNotes(noteId: string) {
  const { shown } = await ask<{ shown: boolean }>(
    callJxa(SHOW_NOTE_SCRIPT, noteId),
    'show the note in Apple Notes',
    'show note',
  )
  return shown
}

/** Copies a note's audio attachments to where the library finds them. Those that can't be saved are missing. */
export async function saveAudioAttachments(
  noteId: string,
  folder = audioDirForNote(noteId),
  signal?: AbortSignal,
) {
  mkdirSync(folder, { recursive: true })
  const answers = await ask<(SavedAttachment & { error?: string })[]>(
    callJxa(SAVE_ATTACHMENTS_SCRIPT, noteId, folder),
    'save Apple Notes audio attachments',
    'save audio attachments',
    signal,
  )
  return answers.flatMap(({ error, ...saved }): SavedAttachment[] => {
    if (error === undefined) return [saved]
    logFailure('apple_notes.attachment_save_failed', noteId, error)
    return []
  })
}
