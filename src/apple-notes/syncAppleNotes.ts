import { rmSync } from 'node:fs'
import { setImmediate } from 'node:timers/promises'
import type { WritableIndex } from '../database/access.ts'
import {
  deleteAppleNotes,
  getAppleNoteSyncState,
  listAppleNotesByIds,
  upsertAppleNote,
} from '../database/appleNotes.ts'
import { withTransaction } from '../database/transaction.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { shownMessage } from '../filesystem/shownMessage.ts'
import { audioDirForNote } from '../library/sources/noteAudioFacts.ts'
import { readSettings } from '../settings/settings.ts'
import { isAppleNotesSyncEnabled } from '../settings/switches.ts'
import type { AppleNotesSyncResult } from '../shared/appleNote.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { noteTitleModelActivity } from '../title/askTitleModel.ts'
import { htmlToPlainText } from './htmlToPlainText.ts'
import { assessLyrics } from './lyricDetection.ts'
import { listNotesToJudge, runLyricJudgePass } from './lyricJudgePass.ts'
import { EXPORT_FOLDERS, folderNameOf } from './noteFolders.ts'
import { titleFromBodyText } from './noteTitles.ts'
import { AppleNotesAutomationError } from './osascript.ts'
import {
  fetchNoteBodies,
  isNotesOpen,
  listNotes,
  type NoteBody,
  type NoteListing,
  type NoteSummary,
} from './reader.ts'
import { refreshNoteLinks } from './refreshNoteLinks.ts'
import { recallNotes, rememberNotes } from './rememberedNotes.ts'
import { saveNewAudio } from './saveNewAudio.ts'

type StoredNotes = ReturnType<typeof getAppleNoteSyncState>
type StoredNote = readonly [noteId: string, state: { folder: string }]

/** So many rows are written at a time, so that the window's requests get their turn in between. */
const NOTES_AT_A_TIME = 20

/** Stands in a note's text for everything that is attached. */
const ATTACHMENT = '\ufffc'

/** Another version of the app may see other lyrics and other links, so each start looks at every note again. */
let hasSeenAll = false

function missingFrom(stored: readonly StoredNote[], { notes }: NoteListing) {
  const listed = new Set(notes.map(({ id }) => id))
  return stored.filter(([noteId]) => !listed.has(noteId))
}

/**
 * A note that is listed no more has left Notes, or the folder the user chose, only if it's among the deleted ones or its own
 * folder was there without it. Notes doesn't say when an account is offline: it's missing then, with all its folders. What
 * lies where the app or its sister product writes was never the user's own.
 */
function goneFrom(stored: readonly StoredNote[], listing: NoteListing) {
  const { reached, deleted, unread } = listing
  const isRead = (folder: string) =>
    EXPORT_FOLDERS.includes(folderNameOf(folder)) || (reached.includes(folder) && !unread.includes(folder))
  return missingFrom(stored, listing).filter(
    ([noteId, { folder }]) => deleted.includes(noteId) || isRead(folder),
  )
}

/** Words that couldn't be fetched stay as they were, with the date they had: then the next sync asks for them again. */
function storeNotes(
  index: WritableIndex,
  notes: readonly NoteSummary[],
  bodies: ReadonlyMap<string, NoteBody>,
  syncedAt: string,
) {
  const stored = listAppleNotesByIds(
    index,
    notes.map(({ id }) => id),
  )
  for (const { id, name, folder, creationDate, modificationDate } of notes) {
    const fetched = bodies.get(id)
    const before = stored.get(id)
    const bodyText = fetched
      ? fetched.plaintext.replaceAll(ATTACHMENT, '').trim() || htmlToPlainText(fetched.bodyHtml)
      : (before?.bodyText ?? '')
    const isJudged = hasSeenAll && before?.lyricVerdict && before.bodyText === bodyText
    const { verdict, score } = isJudged
      ? { verdict: before.lyricVerdict, score: before.lyricScore }
      : assessLyrics(bodyText)
    upsertAppleNote(index, {
      noteId: id,
      title: name.trim() || titleFromBodyText(bodyText) || 'Untitled note',
      bodyText,
      folder,
      createdAt: creationDate,
      modifiedAt: fetched ? modificationDate : (before?.modifiedAt ?? ''),
      syncedAt,
      lyricVerdict: verdict,
      lyricScore: score,
    })
  }
  recallNotes(
    index,
    notes.flatMap(({ id }) => (stored.has(id) ? [] : id)),
  )
}

async function mirrorNotes(
  folder: string | null,
  stored: StoredNotes,
  withIndex: WithIndex,
  { words, audio }: Record<'words' | 'audio', AbortSignal>,
) {
  const syncedAt = new Date().toISOString()
  const listing = await listNotes(folder, words)
  const { notes, unread } = listing
  const missing = missingFrom([...stored], listing)
  let gone = goneFrom(missing, listing)
  // One that the user moved just then may have been met in neither of its folders.
  if (gone.length > 0) gone = goneFrom(gone, await listNotes(folder, words))
  const unseen = missing.length - gone.length
  if (unread.length + unseen > 0) logger.warn('apple_notes.unread', { places: unread.length, notes: unseen })

  // First their audio: nobody would look for it once they are forgotten.
  const goneIds = gone.map(([noteId]) => noteId)
  for (const noteId of goneIds) rmSync(audioDirForNote(noteId), { recursive: true, force: true })
  const notesDeleted = withIndex((index) =>
    withTransaction(index, () => {
      rememberNotes(index, goneIds)
      return deleteAppleNotes(index, goneIds)
    }),
  )

  const changed = notes
    .filter(({ id, modificationDate }) => stored.get(id)?.modifiedAt !== modificationDate)
    .map(({ id }) => id)
  const bodies = new Map((await fetchNoteBodies(changed, words)).map((body) => [body.id, body]))
  await withIndex(async (index) => {
    for (let at = 0; at < notes.length; at += NOTES_AT_A_TIME) {
      const some = notes.slice(at, at + NOTES_AT_A_TIME)
      withTransaction(index, () => storeNotes(index, some, bodies, syncedAt))
      await setImmediate()
    }
  })
  let attachmentsSaved = 0
  for (const note of notes) attachmentsSaved += await saveNewAudio(note, audio)

  if (!hasSeenAll) hasSeenAll = (await refreshNoteLinks({}, withIndex)) !== null
  else if (changed.length > 0) await refreshNoteLinks({ noteIds: changed }, withIndex)
  return { notesSeen: notes.length, notesUpserted: notes.length, notesDeleted, attachmentsSaved }
}

async function judgeInBackground(withIndex: WithIndex) {
  try {
    await runLyricJudgePass(withIndex)
  } catch (error) {
    logger.warn('lyricJudge.failed', { error: errorMessage(error) })
  } finally {
    noteTitleModelActivity()
  }
}

/** What all readings of Notes end by that are under way. */
let readings = new AbortController()

/**
 * For what must have the library to itself: a Notes that doesn't answer would keep it waiting for ever. Nothing is taken for
 * gone by a reading that was cut short, and the next one makes up for it.
 */
export function endNotesReadings() {
  readings.abort(
    new AppleNotesAutomationError('failed', 'Apple Notes wasn’t read to the end. Try again later.'),
  )
  readings = new AbortController()
}

interface SyncOptions {
  /** A folder, or null for all of them, whatever the settings say. */
  folder?: string | null
  /** Has the language model look at the notes that may be lyrics. Nobody waits for that. */
  judgeUnsure?: boolean
  /** Leaves Notes alone while the user has it closed, where every other sync opens it. */
  onlyWhileOpen?: boolean
  /** Ends the reading of words, and with it a sync that Notes doesn't answer. Audio may take its time. */
  signal?: AbortSignal
}

/**
 * Brings what the user wrote in Apple Notes into the library, if they want that: the words of every note, with what they look
 * like, and the audio in them.
 */
export async function syncAppleNotes(
  options: SyncOptions = {},
  withIndex: WithIndex = libraryIndex,
): Promise<AppleNotesSyncResult> {
  const settings = readSettings()
  const isAsked = options.folder !== undefined
  const folder = (isAsked ? options.folder : settings.appleNotesFolder)?.trim() || null
  const nothing = { notesSeen: 0, notesUpserted: 0, notesDeleted: 0, attachmentsSaved: 0 }
  if (!isAsked && !isAppleNotesSyncEnabled(settings)) {
    return { ok: true, folder, ...nothing, skipped: true, reason: 'sync_disabled' }
  }
  // Read before Notes is: what another sync adds meanwhile isn't gone.
  const stored = withIndex(getAppleNoteSyncState)
  const audio = readings.signal
  const words = options.signal ? AbortSignal.any([audio, options.signal]) : audio
  try {
    if (options.onlyWhileOpen && !(await isNotesOpen(words))) {
      return { ok: true, folder, ...nothing, skipped: true, reason: 'notes_closed' }
    }
    const counts = await mirrorNotes(folder, stored, withIndex, { words, audio })
    const lyricJudgeQueued = options.judgeUnsure ? withIndex(listNotesToJudge).length : 0
    if (lyricJudgeQueued > 0) void judgeInBackground(withIndex)
    return { ok: true, folder, ...counts, lyricJudgeQueued, skipped: false }
  } catch (error) {
    logger.warn('apple_notes.sync_failed', { message: errorMessage(error) })
    return { ok: false, folder, ...nothing, skipped: false, error: shownMessage(error) }
  }
}
