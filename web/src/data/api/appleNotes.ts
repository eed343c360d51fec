import type { ApiAppleNote, AppleNotesSyncResult, LyricOverride } from '#shared/appleNote.ts'
import type { LyricsExportStatus, NoteExportReply } from '#shared/notesExport.ts'
import { accept, recordingPath, request } from './requests.ts'

/** Writes a track's title and words into a note. Without a title it's called as the library calls it. */
export async function exportTranscriptToNotes(id: string, title: string | null) {
  const reply = await request(recordingPath(id, 'export-note'), {
    method: 'POST',
    ...(title !== null && { body: { title } }),
  })
  return accept<NoteExportReply>(reply, {
    failed: 'Export to Notes failed',
    isWhole: ({ ok }) => ok === true,
  })
}

export async function fetchRecordingAppleNotes(id: string) {
  const reply = await request(recordingPath(id, 'apple-notes'))
  return (
    (await accept<{ notes?: ApiAppleNote[] }>(reply, { failed: 'Failed to load linked notes' })).notes ?? []
  )
}

/** The text of each recording's linked notes, by the recording's id. */
export async function fetchLinkedNoteTexts() {
  const reply = await request('apple-notes/linked-text')
  const { texts } = await accept<{ texts?: Record<string, string> }>(reply, {
    failed: 'Linked notes could not be read',
  })
  return texts ?? {}
}

const notePath = (id: string, about: string) => `apple-notes/${encodeURIComponent(id)}/${about}`

/** Brings the note to the front in Notes itself. */
export async function showAppleNote(id: string) {
  await accept(await request(notePath(id, 'show'), { method: 'POST' }), { failed: 'Could not open the note' })
}

async function changeLink(method: 'POST' | 'DELETE', noteId: string, recordingId: string, failed: string) {
  const reply = await request(notePath(noteId, 'links'), {
    method,
    body: { targetKind: 'recording', targetId: recordingId },
  })
  return (await accept<{ note: ApiAppleNote }>(reply, { failed, isWhole: ({ note }) => Boolean(note) })).note
}

/** Answers the note with its new links. */
export const linkAppleNote = (noteId: string, recordingId: string) =>
  changeLink('POST', noteId, recordingId, 'Failed to link note')

export const unlinkAppleNote = (noteId: string, recordingId: string) =>
  changeLink('DELETE', noteId, recordingId, 'Failed to unlink note')

export async function setNoteLyricsVerdict(noteId: string, override: LyricOverride) {
  const reply = await request(notePath(noteId, 'lyrics'), { method: 'POST', body: { override } })
  await accept(reply, { failed: 'Failed to set the verdict' })
}

/** Reads what is new in Notes, which takes a while the first time. */
export const syncAppleNotesNow = async () =>
  accept<AppleNotesSyncResult>(await request('apple-notes/sync', { method: 'POST' }), {
    failed: 'Apple Notes sync failed',
  })

/** Each as "account / folder". Notes itself is asked, so macOS may ask the user. */
export async function fetchNotesFolders() {
  const reply = await request('apple-notes/folders')
  const { folders } = await accept<{ folders?: string[] }>(reply, { failed: 'Failed to load Notes folders' })
  return folders ?? []
}

/** The answer is about the export that runs already, if one does. */
export const requestLyricsExport = async () =>
  accept<LyricsExportStatus>(await request('notes/export-lyrics', { method: 'POST' }), {
    failed: 'The export could not start',
  })

export const fetchLyricsExport = async () =>
  accept<LyricsExportStatus>(await request('notes/export-lyrics'), {
    failed: "The export's progress could not be read",
  })
