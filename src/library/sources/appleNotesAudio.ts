import { existsSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { folderInspection, type VoiceMemoRecord, type VoiceMemoSource } from '../../voice-memos/types.ts'
import { hashFileContents, isImportableAudioFile, type LooseAudioFile, looseAudioFile } from './audioFiles.ts'
import { findLooseAudio, listLooseAudio } from './looseAudio.ts'
import { APPLE_NOTES_AUDIO_DIR, APPLE_NOTES_ID_CACHE_PATH, readNoteAudioFacts } from './noteAudioFacts.ts'

export const APPLE_NOTES_DEVICE_ID = 'apple-notes'

/** Notes sync removes the folder of a note that is gone at any time. Any other failure means that the cache is broken. */
async function entriesIn(folder: string) {
  try {
    return await readdir(folder, { withFileTypes: true })
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return []
    throw error
  }
}

/** The attachments, which lie directly in the folder of their note. */
export async function walkNoteAudioFiles(root: string) {
  const found: LooseAudioFile[] = []
  for (const note of await entriesIn(root)) {
    if (!note.isDirectory() || note.name.startsWith('.')) continue
    for (const entry of await entriesIn(join(root, note.name))) {
      if (!entry.isFile() || !isImportableAudioFile(entry.name)) continue
      const file = await looseAudioFile(root, `${note.name}/${entry.name}`)
      if (file) found.push(file)
    }
  }
  return found.sort((a, b) => a.relativePath.localeCompare(b.relativePath))
}

/** Each note's own date, looked up once. It may be older than the note: that of the one it was imported from. */
function noteDates(root: string) {
  const dates = new Map<string, string | null>()
  return (relativePath: string) => {
    const note = dirname(relativePath)
    let date = dates.get(note)
    if (date === undefined) {
      const time = Date.parse(readNoteAudioFacts(join(root, note))?.createdAt ?? '')
      date = Number.isNaN(time) ? null : new Date(time).toISOString()
      dates.set(note, date)
    }
    return date
  }
}

/** Recordings that lie in the user's notes, as Notes sync last copied them. */
export class AppleNotesSource implements VoiceMemoSource {
  readonly #root: string
  readonly #idCachePath: string
  readonly #hashFile: typeof hashFileContents

  constructor(
    audioRoot = APPLE_NOTES_AUDIO_DIR,
    idCachePath = APPLE_NOTES_ID_CACHE_PATH,
    hashFile = hashFileContents,
  ) {
    this.#root = audioRoot
    this.#idCachePath = idCachePath
    this.#hashFile = hashFile
  }

  async inspect() {
    const root = this.#root
    if (!existsSync(root)) {
      const notes = [`Apple Notes audio mirror missing: ${root}`]
      return folderInspection(root, { ok: false, voiceMemoRecordCount: null, notes })
    }
    const { length } = await walkNoteAudioFiles(root)
    const notes = [`Apple Notes audio mirror at ${root}`, `${length} audio attachment(s) found.`]
    return folderInspection(root, { ok: true, voiceMemoRecordCount: length, notes })
  }

  async listRecordings({ limit }: { limit?: number } = {}) {
    const root = this.#root
    return listLooseAudio(
      {
        root,
        deviceId: APPLE_NOTES_DEVICE_ID,
        idPrefix: 'anote-',
        idCachePath: this.#idCachePath,
        hashFile: this.#hashFile,
        walk: () => walkNoteAudioFiles(root),
        rawMetadata: (relativePath) => ({
          appleNotes: true,
          noteIdDir: dirname(relativePath),
          relativePath,
          audioRoot: root,
        }),
        dateOf: noteDates(root),
      },
      limit,
    )
  }

  async resolveAudio(record: VoiceMemoRecord) {
    return findLooseAudio(this.#root, record)
  }
}
