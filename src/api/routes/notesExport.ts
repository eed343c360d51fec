/*
 * Exports lyrics to Apple Notes, one recording at a time or many in a single run that
 * startLyricsExport manages. For one recording, the transcript, title suggestion and analysis are
 * read from the index, turned into html, written as a note, and then the sound is sent to that
 * note. The run for many goes through the same sendNoteAudio helper by way of callbacks bound to
 * the server. Its POST answers 202 with what startLyricsExport returns, and the GET on the same
 * path reports how it stands.
 */
import { resolveEdition } from '../../app/edition.ts'
import { lyricsExportStatus, startLyricsExport } from '../../apple-notes/lyricsExport.ts'
import { buildNoteHtml, buildPlainNoteHtml } from '../../apple-notes/trackNoteHtml.ts'
import { listExportFolder, noteContentHash, writeNoteForSource } from '../../apple-notes/writeNote.ts'
import { getAnalysis } from '../../database/analyses.ts'
import { getTitleSuggestion } from '../../database/titleSuggestions.ts'
import { getTranscript } from '../../database/transcripts.ts'
import { shownTitleFor } from '../../library/shownTitle.ts'
import { isRecord } from '../../shared/isRecord.ts'
import type { NoteExportReply } from '../../shared/notesExport.ts'
import { answerNotesFailures } from '../answerNotesFailures.ts'
import { BodyTooLargeError, readJsonBody } from '../bodies.ts'
import { forRecording } from '../forRecording.ts'
import { loadLyricNoteItems } from '../loadLyricNoteItems.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import { hasNoteAudio, sendNoteAudio } from '../sendNoteAudio.ts'
import type { ServerState } from '../serverState.ts'

/** The title that the window shows, which may be another than the saved one; null for a body that can't be read. */
async function readTitle({ request }: ApiCall) {
  // A body that can't be parsed becomes null, which the caller answers with 400. One that is too
  // large is thrown on, so that it isn't reported as bad JSON.
  try {
    const body = await readJsonBody(request)
    if (!isRecord(body)) return null
    // A missing, blank or non-string title gives an empty string inside an object, not null. The
    // request then still counts as readable, and the caller falls back to the title from the
    // library.
    return { shown: typeof body.title === 'string' ? body.title.trim() : '' }
  } catch (error) {
    if (error instanceof BodyTooLargeError) throw error
    return null
  }
}

const sendToNotes = forRecording(async (call, recording) => {
  const { server, response } = call
  const { sourceId, title: originalTitle, recordedAt, durationSeconds } = recording
  const { transcript, suggestion, analysis } = server.withIndex((index) => ({
    transcript: getTranscript(index, sourceId),
    suggestion: getTitleSuggestion(index, sourceId),
    analysis: getAnalysis(index, sourceId),
  }))
  // Checked before the body is read: a recording without a ready transcript, or with one that has
  // no segments, gets a 404 whatever was sent.
  if (transcript?.status !== 'ready' || !transcript.segments.length) {
    return sendError(response, 404, 'No transcript to export')
  }
  const asked = await readTitle(call)
  if (!asked) return sendError(response, 400, 'Body must be JSON')

  // Both builders take the same arguments and return a title and html, so the edition decides the
  // look of the note and nothing after this line.
  const build = resolveEdition() === 'work' ? buildPlainNoteHtml : buildNoteHtml
  const { title, html } = build(
    {
      title: asked.shown || shownTitleFor(recording, suggestion),
      originalTitle,
      recordedAt,
      durationSeconds,
      contentStyle: analysis?.status === 'ready' ? analysis.contentStyle : null,
    },
    transcript,
  )
  const listing = await listExportFolder()
  const madeOn = String(recording.rawMetadata.madeOn ?? '')
  // The hash covers the html alone, so another madeOn by itself leaves it the same.
  const item = { sourceId, madeOn, title, html, contentHash: noteContentHash(html) }
  const written = await writeNoteForSource(server.withIndex, listing, item, {
    hasSound: (id) => hasNoteAudio(server, id),
    mustHold: transcript.segments.map(({ text }) => text),
  })
  // The sound goes last because it needs to know which note was written. Its fields are spread
  // into the reply, which reports text and sound together.
  const audio = await sendNoteAudio(server, recording, written, title)
  const { outcome, besideChanged } = written
  const reply: NoteExportReply = {
    ok: true,
    noteTitle: title,
    outcome,
    ...(besideChanged && { besideChanged }),
    ...audio,
  }
  sendJson(response, 200, reply)
})

const exportAll = (server: ServerState) =>
  startLyricsExport({
    loadItems: (only) => loadLyricNoteItems(server, only),
    withIndex: server.withIndex,
    hasSound: (id) => hasNoteAudio(server, id),
    // Looks the recording up again for each item, since it may have gone since the items were
    // loaded. False then means that no sound was attached, and so does every outcome other than
    // 'attached'.
    async sendSound({ sourceId, title }, written) {
      const recording = await server.library.findWhole(sourceId)
      if (!recording) return false
      const { audio } = await sendNoteAudio(server, recording, written, title)
      return audio === 'attached'
    },
  })

export const notesExportRoutes: Route[] = [
  {
    method: 'POST',
    path: '/api/recordings/:id/export-note',
    work: 'the export to Apple Notes',
    handle: answerNotesFailures(sendToNotes),
  },
  {
    method: 'POST',
    path: '/api/notes/export-lyrics',
    handle: ({ server, response }) => sendJson(response, 202, exportAll(server)),
  },
  {
    method: 'GET',
    path: '/api/notes/export-lyrics',
    handle: ({ response }) => sendJson(response, 200, lyricsExportStatus()),
  },
]
