import { readSettings } from '../settings/settings.ts'
import { isAppleNotesSyncEnabled } from '../settings/switches.ts'

export interface AppleNotesSyncResult {
  ok: boolean
  /** Null for every folder. */
  folder: string | null
  notesSeen: number
  notesUpserted: number
  notesDeleted: number
  attachmentsSaved: number
  skipped: boolean
  reason?: 'sync_disabled'
}

/** Brings what the user wrote in Apple Notes into the library, if they want that. */
export async function syncAppleNotes(): Promise<AppleNotesSyncResult> {
  if (isAppleNotesSyncEnabled()) throw new Error("Pellucrane can't read Apple Notes yet.")
  return {
    ok: true,
    folder: readSettings().appleNotesFolder?.trim() || null,
    notesSeen: 0,
    notesUpserted: 0,
    notesDeleted: 0,
    attachmentsSaved: 0,
    skipped: true,
    reason: 'sync_disabled',
  }
}
