import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import {
  audioDirForNote,
  readNoteAudioFacts,
  writeNoteAudioFacts,
} from '../library/sources/noteAudioFacts.ts'
import { type NoteSummary, saveAudioAttachments } from './reader.ts'
import { isAudioAttachmentName, soundFileNames } from './readerScripts.ts'

/** Brings a note's audio to where the library finds it, and answers how many files came. Notes is asked only for new ones. */
export async function saveNewAudio(
  { id, creationDate, modificationDate, attachmentNames }: NoteSummary,
  signal: AbortSignal,
) {
  // In the order of the note some names may differ from the files', but one more sound always has one that isn't there yet.
  const names = soundFileNames(attachmentNames.filter(isAudioAttachmentName))
  if (names.length === 0) return 0
  const folder = audioDirForNote(id)
  const facts = { noteId: id, createdAt: creationDate || null, modifiedAt: modificationDate || null }
  if (!isDeepStrictEqual(readNoteAudioFacts(folder), facts)) writeNoteAudioFacts(folder, facts)
  if (names.every((name) => existsSync(join(folder, name)))) return 0
  const saved = await saveAudioAttachments(id, folder, signal)
  return saved.filter(({ skipped }) => !skipped).length
}
