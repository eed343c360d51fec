/*
 * Lists sound files in one folder as voice memo records and finds the audio behind such a record
 * again. File names lead: a name that yields a snippet id is taken up, and its sidecar only adds
 * title, date and length. Listing and inspection both go through the same filtered names, read
 * from disk at each call, so nothing is cached between calls. The folder path is the one state
 * held.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { namesIn } from '../../filesystem/namesIn.ts'
import { WORKBENCH_SNIPPETS_DIR } from '../../filesystem/paths.ts'
import { isSnippetId } from '../../shared/sourceIds.ts'
import { snippetFileName, sourceIdFromSnippetFile } from '../../snippets/fileNames.ts'
import { readSnippetSidecar } from '../../snippets/sidecar.ts'
import { folderInspection, type VoiceMemoRecord, type VoiceMemoSource } from '../../voice-memos/types.ts'
import { firstExisting, ownAudioRecord } from './ownAudio.ts'

export const SNIPPET_DEVICE_ID = 'snippets'

/** The clips cut on this Mac, as their folder tells. A clip without its sidecar is listed all the same. */
export class SnippetSource implements VoiceMemoSource {
  readonly folder: string

  constructor(folder = WORKBENCH_SNIPPETS_DIR) {
    this.folder = folder
  }

  files() {
    // A null listing counts as empty. The names come out in the reverse of the order namesIn
    // gives.
    return (namesIn(this.folder) ?? []).filter((name) => sourceIdFromSnippetFile(name) !== null).reverse()
  }

  async inspect() {
    if (!existsSync(this.folder)) {
      const notes = [`No snippets cut yet (${this.folder})`]
      return folderInspection(this.folder, { ok: false, backupPath: null, voiceMemoRecordCount: null, notes })
    }
    const count = this.files().length
    const notes = [`Snippets at ${this.folder}`, `${count} snippet(s).`]
    return folderInspection(this.folder, { ok: true, voiceMemoRecordCount: count, notes })
  }

  async listRecordings({ limit }: { limit?: number } = {}) {
    // The limit cuts file names before records are made, so a name that yields no record still
    // uses up a place. Without a limit the whole list is taken.
    return this.files()
      .slice(0, limit)
      .flatMap((name) => this.#record(name) ?? [])
  }

  async resolveAudio({ sourceId, resolvedBackupPath }: VoiceMemoRecord) {
    // An id of another kind gives no path here, which leaves the path noted in the record as the
    // one candidate.
    const named = isSnippetId(sourceId) ? join(this.folder, snippetFileName(sourceId)) : null
    return firstExisting([resolvedBackupPath, named])
  }

  #record(name: string) {
    const sourceId = sourceIdFromSnippetFile(name)
    if (sourceId === null) return null
    const sidecar = readSnippetSidecar(this.folder, sourceId)
    return ownAudioRecord(this.folder, name, {
      sourceId,
      deviceId: SNIPPET_DEVICE_ID,
      title: sidecar?.title ?? 'Snippet',
      recordedAt: sidecar?.createdAt ?? null,
      durationSeconds: sidecar?.durationSeconds ?? null,
      rawMetadata: { snippet: true, snippetsFolder: this.folder },
    })
  }
}
