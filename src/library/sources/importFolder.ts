import { existsSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { WORKBENCH_CACHE_DIR } from '../../filesystem/paths.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import { folderInspection, type VoiceMemoRecord, type VoiceMemoSource } from '../../voice-memos/types.ts'
import { hashFileContents, isImportableAudioFile, type LooseAudioFile, looseAudioFile } from './audioFiles.ts'
import { findLooseAudio, listLooseAudio } from './looseAudio.ts'

export const IMPORT_FOLDER_DEVICE_ID = 'import-folder'

const IMPORT_ID_CACHE_PATH = join(WORKBENCH_CACHE_DIR, 'import-folder-ids.json')

/**
 * The audio at any depth. Links aren't followed, and whatever can't be read is passed over. Folders are taken one by one:
 * the answers for thousands of files at once would hold up everything else.
 */
export async function walkImportAudioFiles(folder: string) {
  const root = resolve(folder)
  const found: LooseAudioFile[] = []
  const visit = async (below: string) => {
    const entries = await readdir(join(root, below), { withFileTypes: true }).catch(() => [])
    const files = entries.filter((entry) => entry.isFile() && isImportableAudioFile(entry.name))
    const looked = await Promise.all(files.map(({ name }) => looseAudioFile(root, `${below}${name}`)))
    for (const file of looked) if (file) found.push(file)
    for (const entry of entries) {
      if (entry.isDirectory() && !entry.name.startsWith('.')) await visit(`${below}${entry.name}/`)
    }
  }
  await visit('')
  return found.sort((a, b) => (a.relativePath < b.relativePath ? -1 : 1))
}

/** The folder that the user chose, mostly one that a cloud drive fills. Its files are played where they lie. */
export class ImportFolderSource implements VoiceMemoSource {
  readonly #folder: string
  readonly #idCachePath: string
  readonly #hashFile: typeof hashFileContents

  constructor(folder: string, idCachePath = IMPORT_ID_CACHE_PATH, hashFile = hashFileContents) {
    this.#folder = folder
    this.#idCachePath = idCachePath
    this.#hashFile = hashFile
  }

  async inspect() {
    const folder = this.#folder
    if (!existsSync(folder)) {
      const notes = [`Import folder missing: ${folder}`]
      return folderInspection(folder, { ok: false, voiceMemoRecordCount: null, notes })
    }
    const notes = [`Import folder at ${folder}`]
    let count = 0
    try {
      // The walk would pass over a folder that macOS keeps from the app, and call it empty.
      await readdir(folder)
      count = (await walkImportAudioFiles(folder)).length
      notes.push(`${count} audio file(s) found.`)
    } catch (error) {
      notes.push(`Failed to scan import folder: ${errorMessage(error)}`)
    }
    return folderInspection(folder, { ok: true, voiceMemoRecordCount: count, notes })
  }

  async listRecordings({ limit }: { limit?: number } = {}) {
    const folder = this.#folder
    return listLooseAudio(
      {
        root: resolve(folder),
        deviceId: IMPORT_FOLDER_DEVICE_ID,
        idPrefix: 'import-',
        idCachePath: this.#idCachePath,
        hashFile: this.#hashFile,
        walk: () => walkImportAudioFiles(folder),
        rawMetadata: (relativePath) => ({ importFolder: folder, relativePath }),
      },
      limit,
    )
  }

  async resolveAudio(record: VoiceMemoRecord) {
    return findLooseAudio(this.#folder, record)
  }
}
