import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { keepRemovedNoteImport } from '../../database/noteImports.ts'
import { clearRecordingStates } from '../../database/recordingState.ts'
import { keepText } from '../../database/savedTexts.ts'
import { liveTakeCount, nextTakeNumber } from '../../database/takes.ts'
import { withTransaction } from '../../database/transaction.ts'
import { getTranscript, hasUserWords } from '../../database/transcripts.ts'
import { updateUserTranscript } from '../../database/userTranscripts.ts'
import { logger } from '../../diagnostics/logger.ts'
import { isDiskFull } from '../../filesystem/isDiskFull.ts'
import { shownMessage } from '../../filesystem/shownMessage.ts'
import { transcriptFromRow } from '../../library/apiRecording.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import { numberFrom } from '../../shared/sentNumber.ts'
import { parseTranscriptSegments } from '../../shared/sentSegments.ts'
import { isWordsOnlyId, WORDS_ONLY_PREFIX } from '../../shared/sourceIds.ts'
import {
  familyHasRoom,
  MAX_FAMILY_TAKES,
  TAKE_CHUNK_MAX_BYTES,
  type TakeRefusal,
} from '../../shared/takes.ts'
import { isIdOfTakeFile } from '../../takes/fileNames.ts'
import { TakeFullError } from '../../takes/growingWav.ts'
import { newRecordingTitle, noteTitleFromWords } from '../../takes/newRecordings.ts'
import { TakeBusyError, type TakeOptions } from '../../takes/recorder.ts'
import { readTakeSidecar, writeTakeSidecar } from '../../takes/sidecar.ts'
import { answerFailures } from '../answerFailures.ts'
import { readBinaryBody, readFieldsIfAny } from '../bodies.ts'
import { forWholeRecording, RECORDING_NOT_FOUND, WORDS_CHANGED } from '../forRecording.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import { saveTake, takeInSavedTakes } from '../savedTakes.ts'
import type { ServerState } from '../serverState.ts'

/** What the window tells the user in words of its own. */
function refusalOf(error: unknown): TakeRefusal | undefined {
  if (error instanceof TakeFullError) return 'take_full'
  return isDiskFull(error) ? 'disk_full' : undefined
}

const refuse = ({ response }: ApiCall, status: number, error: unknown) =>
  sendError(response, status, shownMessage(error), refusalOf(error))

/** A take that is still open has lost its window, as when that was loaded anew. */
async function finishStaleTake(server: ServerState) {
  const sourceId = server.takes.current?.sourceId
  if (!sourceId) return
  logger.info('take.stale_finished', { sourceId })
  server.takes.finish(sourceId).then(
    () => server.library.refresh(),
    // The next start saves it.
    (error) => logger.warn('take.stale_failed', { sourceId, message: errorMessage(error) }),
  )
  // The lost take is listed while it's still being encoded: the one that is about to begin mustn't wait for that.
  await takeInSavedTakes(server)
}

type Origin = Pick<TakeOptions, 'parentSourceId' | 'title' | 'fromNote'>

function begin(call: ApiCall, format: Record<string, unknown>, origin: Origin, told: object) {
  const { sampleRate, channels, inputName } = format
  try {
    const { sourceId: id, recordedAt } = call.server.takes.begin({
      ...origin,
      sampleRate: numberFrom(sampleRate),
      channels: numberFrom(channels),
      inputName: typeof inputName === 'string' ? inputName : null,
    })
    sendJson(call.response, 200, { id, recordedAt, ...told })
  } catch (error) {
    refuse(call, error instanceof TakeBusyError ? 409 : 400, error)
  }
}

const beginTake = forWholeRecording(async (call, { sourceId }) => {
  const { server, request, response } = call
  const format = await readFieldsIfAny(request)
  if (!familyHasRoom(server.withIndex((index) => liveTakeCount(index, sourceId)))) {
    return sendError(response, 409, `This track has its ${MAX_FAMILY_TAKES} takes.`, 'take_limit')
  }
  await finishStaleTake(server)
  // Told while it's recorded. The number that counts is given when the take joins its family.
  const takeNumber = server.withIndex((index) => nextTakeNumber(index, sourceId))
  begin(call, format, { parentSourceId: sourceId, title: null }, { takeNumber })
})

async function beginNewRecording(call: ApiCall) {
  const { server, request, response } = call
  const { fromNote, ...format } = await readFieldsIfAny(request)
  const note = typeof fromNote === 'string' && isWordsOnlyId(fromNote) ? fromNote : null
  // Another recording may have its place by now. That is no reason to refuse an idea.
  const findTrack = async (id: string) =>
    readTakeSidecar(server.takes.folder, id) ?? (await server.library.findWritten(id))
  const track = note === null ? null : await findTrack(note)
  if (note && !track) return sendError(response, 404, RECORDING_NOT_FOUND)
  await finishStaleTake(server)
  const title = track?.title ?? newRecordingTitle(new Date())
  begin(call, format, { parentSourceId: null, title, ...(note && { fromNote: note }) }, { title })
}

async function addSamples(call: ApiCall) {
  const { server, request, response, url, params } = call
  const offset = url.searchParams.get('offset') ?? ''
  if (!/^\d+$/.test(offset) || !Number.isSafeInteger(Number(offset))) {
    return sendError(response, 400, 'offset is required')
  }
  const samples = await readBinaryBody(request, TAKE_CHUNK_MAX_BYTES)
  try {
    const result = server.takes.append(params.id ?? '', Number(offset), samples)
    if (result.ok) sendJson(response, 200, { written: result.written })
    else if (result.reason === 'offset') sendJson(response, 409, { written: result.written })
    else sendError(response, 404, 'That take is not being recorded')
  } catch (error) {
    refuse(call, 400, error)
  }
}

async function finishTake({ server, response, params: { id = '' } }: ApiCall) {
  const saved = await saveTake(server, id)
  sendJson(response, 200, { saved, processing: saved !== null })
}

/** What a recording that was made on the track says, should it have taken its place by now. */
async function wordsOfTaker({ library, takes, withIndex }: ServerState, track: string) {
  const wasThere = withIndex((index) => getTranscript(index, track)) !== null
  if (!wasThere || readTakeSidecar(takes.folder, track)) return null
  const taker = await library.findWritten(track)
  return taker && withIndex((index) => getTranscript(index, taker.sourceId))
}

/**
 * Words typed before there is any sound are a track too. Whoever had no answer asks again with the same id, and gets no
 * second track.
 */
async function addWordsOnlyTrack({ server, request, response }: ApiCall) {
  const body = await readFieldsIfAny(request)
  const segments = parseTranscriptSegments(body)
  const text = segments?.map((segment) => segment.text).join('\n') ?? ''
  if (!segments || !text.trim()) return sendError(response, 400, 'Type some text first')
  const isChosen = typeof body.id === 'string' && isWordsOnlyId(body.id) && isIdOfTakeFile(body.id)
  const id = isChosen ? String(body.id) : `${WORDS_ONLY_PREFIX}${randomUUID()}`
  const taken = isChosen && (await wordsOfTaker(server, id))
  if (taken) {
    // Made anew, the track would go again at the next start, with all that it had got by then.
    if (taken.text.startsWith(text)) return sendJson(response, 200, { id })
    return sendJson(response, 409, { error: WORDS_CHANGED, transcript: transcriptFromRow(taken) })
  }
  const now = new Date()
  // The sidecar is what makes it a track, so it comes last: there's never one without its words.
  server.withIndex((index) =>
    withTransaction(index, () => {
      const stored = getTranscript(index, id)
      // A window that got no answer sends its words again, maybe days later, and the track may have got others since.
      if (stored && hasUserWords(stored) && !text.startsWith(stored.text)) keepText(index, stored)
      updateUserTranscript(index, id, segments, { speechKindIfNew: 'lyrics' })
      // Nor may it stay deleted while somebody still types on it.
      clearRecordingStates(index, [id])
      keepRemovedNoteImport(index, id)
    }),
  )
  mkdirSync(server.takes.folder, { recursive: true })
  writeTakeSidecar(server.takes.folder, id, {
    parentSourceId: null,
    recordedAt: readTakeSidecar(server.takes.folder, id)?.recordedAt ?? now.toISOString(),
    inputName: null,
    sampleRate: 0,
    channels: 0,
    durationSeconds: 0,
    title: noteTitleFromWords(text, newRecordingTitle(now)),
    kind: 'typed',
  })
  server.library.refresh()
  sendJson(response, 200, { id })
}

export const takeRoutes: Route[] = [
  {
    method: 'POST',
    path: '/api/recordings/:id/takes',
    isUrgent: true,
    handle: answerFailures(400, beginTake),
  },
  { method: 'POST', path: '/api/new-recording', isUrgent: true, handle: beginNewRecording },
  { method: 'POST', path: '/api/new-note', handle: answerFailures(500, addWordsOnlyTrack) },
  {
    method: 'POST',
    path: '/api/takes/:id/audio',
    isOfOpenTake: true,
    work: 'the take being recorded',
    handle: addSamples,
  },
  { method: 'POST', path: '/api/takes/:id/finish', isOfOpenTake: true, handle: finishTake },
  {
    method: 'POST',
    path: '/api/takes/:id/cancel',
    isOfOpenTake: true,
    handle: ({ server, response, params: { id = '' } }) =>
      sendJson(response, 200, { cancelled: server.takes.cancel(id) }),
  },
]
