/*
 * Serves the import of Apple Notes lyrics as tracks: candidates, import steps, recent batches, the
 * changes in a batch, and its undo. The work is done by helpers that get the index and, where
 * tracks are made or taken back, the takes folder. Before changes are listed or a batch is undone,
 * Notes is read again so that the answer reflects its present state. The time of that reading is
 * kept on the server, so an undo soon after the question doesn't read twice.
 */
import { importCandidates } from '../../apple-notes/importCandidates.ts'
import { importNotes } from '../../apple-notes/lyricsImport.ts'
import { readNotesFirst } from '../../apple-notes/readNotesFirst.ts'
import { batchChanges, undoImport } from '../../apple-notes/undoImport.ts'
import { listNoteImportBatches } from '../../database/noteImports.ts'
import { logger } from '../../diagnostics/logger.ts'
import { isAppleNotesSyncEnabled } from '../../settings/switches.ts'
import { IMPORT_STEP, type ImportCandidatesReply } from '../../shared/notesImport.ts'
import { answerFailures } from '../answerFailures.ts'
import { readFieldsIfAny } from '../bodies.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import type { ServerState } from '../serverState.ts'

const BATCHES_SHOWN = 5
/** An undo that comes right after its question goes by what was read for that. */
const JUST_READ_MS = 10_000

function sendCandidates({ server, response, url }: ApiCall) {
  // Only the exact value 1 counts; all=true, for example, gives the short list.
  const all = url.searchParams.get('all') === '1'
  const reply: ImportCandidatesReply = {
    candidates: server.withIndex((index) => importCandidates(index, { all })),
    syncOn: isAppleNotesSyncEnabled(),
    step: IMPORT_STEP,
  }
  sendJson(response, 200, reply)
}

const importStep = answerFailures(500, async ({ server, request, response }) => {
  const body = await readFieldsIfAny(request)
  // Ids that aren't strings are dropped before the limit is checked. A list of 51 with one number
  // among them therefore passes as 50, and a list of numbers alone is refused as empty.
  const noteIds = Array.isArray(body.noteIds) ? body.noteIds.filter((id) => typeof id === 'string') : []
  if (!noteIds.length || noteIds.length > IMPORT_STEP) {
    return sendError(response, 400, `Send 1 to ${IMPORT_STEP} notes a step`)
  }
  // A first step sends no batchId and gets one back in the result; later steps send it along to
  // join the same batch. An empty string counts as none.
  const batch = typeof body.batchId === 'string' && body.batchId ? { batchId: body.batchId } : {}
  const result = server.withIndex((index) => importNotes(index, server.takes.folder, noteIds, batch))
  const { batchId, imported, skipped } = result
  logger.info('notes_import.step', { batchId, imported: imported.length, skipped: skipped.length })
  // The tracks were written through the index, so the library is refreshed before the reply tells
  // the window about them.
  server.library.refresh()
  sendJson(response, 200, result)
})

/** The imported notes may have been tidied away by now. */
async function readNotes(server: ServerState) {
  // What is read while a snapshot takes the library's place would go with it.
  if (!server.replacedBy) await readNotesFirst(server.withIndex)
  // Set even when the reading was skipped. performance.now() doesn't jump when the system clock is
  // changed, so the age worked out from it holds.
  server.notesReadAt = performance.now()
}

const sendChanges = answerFailures(500, async ({ server, response, params: { id = '' } }) => {
  await readNotes(server)
  const changes = server.withIndex((index) => batchChanges(index, server.takes.folder, id))
  sendJson(response, 200, changes)
})

const undo = answerFailures(500, async ({ server, request, response, params: { id: batchId = '' } }) => {
  // Anything but the boolean true, including a missing body, leaves the changed tracks in place.
  const removeChanged = (await readFieldsIfAny(request)).removeChanged === true
  // With a reading at 5,000 ms, an undo at 14,999 ms uses it and one at 15,000 ms reads again.
  // Before the first reading, -Infinity makes the age infinite, so Notes is read.
  const isJustRead = performance.now() - (server.notesReadAt ?? -Infinity) < JUST_READ_MS
  if (!isJustRead) await readNotes(server)
  const result = server.withIndex((index) =>
    undoImport(index, server.takes.folder, batchId, { removeChanged }),
  )
  const { removed, kept } = result
  logger.info('notes_import.undo', { batchId, removed: removed.length, kept: kept.length })
  server.library.refresh()
  sendJson(response, 200, result)
})

/** Lyrics from Apple Notes as words-only tracks. They are made from the library's copy of the notes. */
export const notesImportRoutes: Route[] = [
  { method: 'GET', path: '/api/notes-import/candidates', handle: sendCandidates },
  { method: 'POST', path: '/api/notes-import/import', handle: importStep },
  {
    method: 'GET',
    path: '/api/notes-import/batches',
    handle: ({ server, response }) =>
      sendJson(response, 200, {
        batches: server.withIndex((index) => listNoteImportBatches(index, BATCHES_SHOWN)),
      }),
  },
  {
    method: 'GET',
    path: '/api/notes-import/batches/:id/changes',
    changesProfile: true,
    handle: sendChanges,
  },
  { method: 'POST', path: '/api/notes-import/batches/:id/undo', handle: undo },
]
