import { join } from 'node:path'
import { readJsonFile, replaceFile } from '../../filesystem/jsonFile.ts'
import { WORKBENCH_CACHE_DIR } from '../../filesystem/paths.ts'
import { isRecord } from '../../shared/isRecord.ts'

/** The audio attachments of the user's notes, a folder for each note. */
export const APPLE_NOTES_AUDIO_DIR = join(WORKBENCH_CACHE_DIR, 'apple-notes-audio')
export const APPLE_NOTES_ID_CACHE_PATH = join(WORKBENCH_CACHE_DIR, 'apple-notes-ids.json')

const NOTE_FOLDER_CHARS = 120

/** A note's own folder among them, which goes with the note. Without an id it would be all of them. */
export function audioDirForNote(noteId: string) {
  if (!noteId) throw new Error('A note without an id has no folder.')
  return join(APPLE_NOTES_AUDIO_DIR, noteId.replace(/[^\w-]/g, '_').slice(0, NOTE_FOLDER_CHARS))
}

/** Hidden, so that it's never taken for an attachment. */
export const NOTE_FACTS_FILE = '.note.json'

/** What an attachment can't tell about its note. */
export interface NoteAudioFacts {
  noteId: string
  createdAt: string | null
  modifiedAt: string | null
}

export function readNoteAudioFacts(noteFolder: string): NoteAudioFacts | null {
  const facts = readJsonFile(join(noteFolder, NOTE_FACTS_FILE))
  if (!isRecord(facts)) return null
  const text = (value: unknown) => (typeof value === 'string' ? value : null)
  return {
    noteId: text(facts.noteId) ?? '',
    createdAt: text(facts.createdAt),
    modifiedAt: text(facts.modifiedAt),
  }
}

export const writeNoteAudioFacts = (noteFolder: string, { noteId, createdAt, modifiedAt }: NoteAudioFacts) =>
  replaceFile(join(noteFolder, NOTE_FACTS_FILE), JSON.stringify({ noteId, createdAt, modifiedAt }))
