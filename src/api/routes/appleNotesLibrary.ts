/*
 * Answers the HTTP requests that list, sync, show, triage, edit, retitle and link the Apple Notes
 * kept in the library index. Handlers reach the index through server.withIndex, check body fields
 * before writing, and turn an unknown note into a 404. The small changes end by running the
 * handler for a single note, so their reply is the note as stored after the write. Handlers that
 * talk to Notes or may create a working version are wrapped in answerNotesFailures, which receives
 * the errors they don't answer themselves.
 */
import { bodyWithoutTitle } from '../../apple-notes/noteTitles.ts'
import { listNoteFolders, showNoteInNotes } from '../../apple-notes/reader.ts'
import { refreshNoteLinks } from '../../apple-notes/refreshNoteLinks.ts'
import { syncAppleNotes } from '../../apple-notes/syncAppleNotes.ts'
import { AppleNoteNotFoundError, editAppleNote } from '../../apple-notes/workingVersions.ts'
import type { ReadableIndex } from '../../database/access.ts'
import {
  addAppleNoteLink,
  linkedAppleNoteTextByRecording,
  removeAppleNoteLink,
} from '../../database/appleNoteLinks.ts'
import {
  getAppleNote,
  listAppleNotes,
  setAppleNoteLyricOverride,
  setAppleNoteTriage,
} from '../../database/appleNotes.ts'
import { getAppleNoteCopy } from '../../database/appleNoteVersions.ts'
import type { LyricOverride, NoteLinkTargetKind, NoteTriage } from '../../shared/appleNote.ts'
import { inferLyricTitleLocally, noteTitleModelActivity } from '../../title/askTitleModel.ts'
import { LocalTitleUnavailableError } from '../../title/titleBackend.ts'
import { answerNotesFailures } from '../answerNotesFailures.ts'
import { readJsonFields } from '../bodies.ts'
import { describeLinkedNotes, describeNotes } from '../describeNotes.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

const NOTE_NOT_FOUND = 'Note not found'

/**
 * Doubles as the last step of saveVerdict, saveTriage and saveLink. It reads the row afresh, so
 * the caller's write must be finished before this runs.
 */
function sendNote({ server, response, params: { id = '' } }: ApiCall) {
  const [note] = server.withIndex((index) => {
    const row = getAppleNote(index, id)
    return row ? describeNotes(index, [row]) : []
  })
  if (note) sendJson(response, 200, { note })
  else sendError(response, 404, NOTE_NOT_FOUND)
}

function sendNotes({ server, response, url: { searchParams } }: ApiCall) {
  // Only the exact value 1 switches a flag on: ?lyrics=true and a bare ?lyrics both count as off.
  const isOn = (name: string) => searchParams.get(name) === '1'
  const folder = searchParams.get('folder')
  // Trashed and superseded notes are left out unless asked for: without ?trashed=1, excludeTrashed
  // is true. An absent or empty folder adds no key at all, so the list isn't narrowed to a folder
  // named by an empty string.
  const notes = server.withIndex((index) =>
    describeNotes(
      index,
      listAppleNotes(index, {
        search: searchParams.get('search') ?? '',
        lyrics: isOn('lyrics'),
        excludeTrashed: !isOn('trashed'),
        hideSuperseded: !isOn('superseded'),
        ...(folder && { folder }),
      }),
    ),
  )
  sendJson(response, 200, { notes })
}

const sync = answerNotesFailures(async ({ server, response }) => {
  // A result that isn't ok goes out whole as the body of the 500, and neither the library refresh
  // nor the wake-up below happens.
  const result = await syncAppleNotes({ judgeUnsure: true }, server.withIndex)
  if (!result.ok) return sendJson(response, 500, result)
  // The audio in notes may have come or gone.
  server.library.refresh()
  // The hook is optional, so a server that has none set simply skips this.
  server.hooks.wakeWatcher?.('apple_notes_sync')
  sendJson(response, 200, result)
})

/** Only the note that a working version was made from is there to show. */
const show = answerNotesFailures(async ({ server, response, params: { id = '' } }) => {
  // The lookup only translates the id of a working version into that of its source. An id that the
  // index lacks is still passed to Notes as it stands, and the 404 depends on Notes alone.
  const note = server.withIndex((index) => getAppleNote(index, id))
  if (!(await showNoteInNotes(note?.derivedFromNoteId ?? id))) {
    return sendError(response, 404, 'Note not found in Apple Notes')
  }
  sendJson(response, 200, { shown: true })
})

/**
 * Compares strictly and narrows the type, so a value from the request body can go to the database
 * setters without a cast.
 */
const isOneOf = <Value>(values: readonly Value[], sent: unknown): sent is Value =>
  values.some((value) => value === sent)

/**
 * null is a listed value and must be sent outright. A body without the field yields undefined,
 * which matches nothing and gets a 400.
 */
const OVERRIDES: readonly (LyricOverride | null)[] = ['lyrics', 'not', null]
const TRIAGES: readonly (NoteTriage | null)[] = ['keep', 'hold', 'trash', null]
const TARGET_KINDS: readonly NoteLinkTargetKind[] = ['recording', 'group']

async function saveVerdict(call: ApiCall) {
  const { server, request, response } = call
  const { id = '' } = call.params
  const { override } = await readJsonFields(request)
  if (!isOneOf(OVERRIDES, override)) {
    return sendError(response, 400, 'override must be "lyrics", "not" or null')
  }
  // The setter's result tells whether there was a note to change, so no separate lookup is needed.
  if (!server.withIndex((index) => setAppleNoteLyricOverride(index, id, override))) {
    return sendError(response, 404, NOTE_NOT_FOUND)
  }
  // Awaited before the reply, so that the note sent back is read after its links were refreshed
  // for the new verdict.
  await refreshNoteLinks({ noteIds: [id] }, server.withIndex)
  sendNote(call)
}

/**
 * Takes the same steps as saveVerdict but leaves the links alone, as no refresh follows the write.
 */
async function saveTriage(call: ApiCall) {
  const { server, request, response } = call
  const { id = '' } = call.params
  const { triage } = await readJsonFields(request)
  if (!isOneOf(TRIAGES, triage)) {
    return sendError(response, 400, 'triage must be "keep", "hold", "trash" or null')
  }
  if (!server.withIndex((index) => setAppleNoteTriage(index, id, triage))) {
    return sendError(response, 404, NOTE_NOT_FOUND)
  }
  sendNote(call)
}

/**
 * Adding and removing take the same arguments, so one handler serves both the POST and the DELETE
 * route. Each gets its own database function when the route table is built.
 */
const saveLink = (save: typeof addAppleNoteLink) => async (call: ApiCall) => {
  const { server, request, response } = call
  const { id: noteId = '' } = call.params
  const { targetKind, targetId: sent } = await readJsonFields(request)
  // Anything but a string becomes empty and is refused below, as is a string of spaces; " rec:1 "
  // is stored as "rec:1".
  const targetId = typeof sent === 'string' ? sent.trim() : ''
  if (!isOneOf(TARGET_KINDS, targetKind) || !targetId) {
    return sendError(response, 400, 'targetKind (recording|group) and targetId are required')
  }
  // For an unknown note nothing is saved, which keeps links from pointing at no note. The 404 then
  // comes from sendNote.
  server.withIndex((index) => {
    if (getAppleNote(index, noteId)) save(index, { noteId, targetKind, targetId })
  })
  sendNote(call)
}

/** The user's own note stays as it is: what is edited here is the app's working version of it. */
const edit = answerNotesFailures(async ({ server, request, response, params: { id = '' } }) => {
  const { title, bodyText, bodyMarks, bodyChords, bodyChordMarks } = await readJsonFields(request)
  const isTextIfAny = (value: unknown) => typeof value === 'string' || value === undefined || value === null
  // null counts as not sent. { title: null, bodyText: "x" } passes, and so does an empty title,
  // since ?? skips only null and undefined; {} ends as null and is refused, as is a title of 5.
  if (!isTextIfAny(title) || !isTextIfAny(bodyText) || (title ?? bodyText ?? null) === null) {
    return sendError(response, 400, 'Send a title, a bodyText, or both, as strings')
  }
  try {
    const note = server.withIndex((index) => {
      // Marks and chords travel only with a bodyText. Sent beside a title alone they are dropped,
      // because they describe a text that isn't there.
      const edited = editAppleNote(index, id, {
        ...(typeof title === 'string' && { title }),
        ...(typeof bodyText === 'string' && { bodyText, bodyMarks, bodyChords, bodyChordMarks }),
      })
      // Describes the row that the edit returned, not the one under the id in the address, because
      // the two can differ when a working version is edited.
      return describeNotes(index, [edited])[0]
    })
    sendJson(response, 200, { note })
  } catch (error) {
    // Only the missing note is answered here; other errors go on to the wrapper.
    if (!(error instanceof AppleNoteNotFoundError)) throw error
    sendError(response, 404, NOTE_NOT_FOUND)
  }
})

/** A working version itself, or in a note's place its newest one. */
function noteToRetitle(index: ReadableIndex, id: string) {
  // An original without a copy is returned itself, and an unknown id passes on the empty result
  // for the caller to test.
  const note = getAppleNote(index, id)
  return note && !note.derivedFromNoteId ? (getAppleNoteCopy(index, id) ?? note) : note
}

const retitle = answerNotesFailures(async ({ server, response, params: { id = '' } }) => {
  // The index is not held while the model works. What is read here may be out of date by the time
  // the answer comes, which is why the note is looked up again below.
  const asked = server.withIndex((index) => noteToRetitle(index, id))
  if (!asked) return sendError(response, 404, NOTE_NOT_FOUND)
  let title: string
  try {
    // Given the title, the model mostly hands it back.
    const answer = await inferLyricTitleLocally(bodyWithoutTitle(asked.bodyText, [asked.title ?? '']))
    title = answer.title.trim()
  } catch (error) {
    // A model that can't be used now is an expected state, told as a 409 with its own message.
    // Other errors go to the wrapper.
    if (!(error instanceof LocalTitleUnavailableError)) throw error
    return sendError(response, 409, error.message)
  } finally {
    // Runs on each way out: after an answer, with the 409, and before an unexpected error leaves.
    noteTitleModelActivity()
  }
  const reply = server.withIndex((index) => {
    const now = noteToRetitle(index, id)
    // The note may have gone while the model was working; null becomes the 404 below.
    if (!now) return null
    // A title that the user typed while the model was thinking stands.
    const changed = title !== '' && title !== now.title?.trim() && now.title === asked.title
    // With "Draft" when asked, "Quay" from the model and "Draft" still in place, the title is
    // saved as a machine edit. Had the user typed "Mine" meanwhile, the note stays, and the reply
    // carries "Quay" with changed false.
    const note = changed ? editAppleNote(index, id, { title }, { source: 'machine' }) : now
    return { note: describeNotes(index, [note])[0], title, changed }
  })
  if (reply) sendJson(response, 200, reply)
  else sendError(response, 404, NOTE_NOT_FOUND)
})

/** What the user wrote in Apple Notes, as the library has it. Nothing here writes to Notes. */
export const appleNotesLibraryRoutes: Route[] = [
  { method: 'POST', path: '/api/apple-notes/sync', handle: sync },
  { method: 'POST', path: '/api/apple-notes/:id/show', leavesProfile: true, handle: show },
  { method: 'POST', path: '/api/apple-notes/:id/lyrics', handle: saveVerdict },
  { method: 'POST', path: '/api/apple-notes/:id/triage', handle: saveTriage },
  { method: 'POST', path: '/api/apple-notes/:id/edit', handle: edit },
  { method: 'POST', path: '/api/apple-notes/:id/retitle', handle: retitle },
  { method: 'POST', path: '/api/apple-notes/:id/links', handle: saveLink(addAppleNoteLink) },
  { method: 'DELETE', path: '/api/apple-notes/:id/links', handle: saveLink(removeAppleNoteLink) },
  { method: 'GET', path: '/api/apple-notes', handle: sendNotes },
  {
    method: 'GET',
    path: '/api/apple-notes/folders',
    handle: answerNotesFailures(async ({ response }) =>
      sendJson(response, 200, { folders: await listNoteFolders() }),
    ),
  },
  {
    method: 'GET',
    path: '/api/apple-notes/linked-text',
    // The pairs become a plain object keyed by recording, a form that JSON can carry.
    handle: ({ server, response }) =>
      sendJson(response, 200, {
        texts: Object.fromEntries(server.withIndex(linkedAppleNoteTextByRecording)),
      }),
  },
  { method: 'GET', path: '/api/apple-notes/:id', handle: sendNote },
  {
    method: 'GET',
    path: '/api/recordings/:id/apple-notes',
    // The recording itself isn't looked up, so this handler has no 404 of its own.
    handle: ({ server, response, params: { id = '' } }) =>
      sendJson(response, 200, { notes: server.withIndex((index) => describeLinkedNotes(index, id)) }),
  },
]
