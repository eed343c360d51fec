/*
 * Answers what is read from the library: the list, one recording, its audio and its waveform. The
 * list is made from all records and kept on the server as JSON under a tag; a caller that already
 * has that tag gets 304, and others with the same tag share the kept JSON. The other routes find
 * the record first and then take what they need from the index. Details and audio are refused for
 * a deleted recording, while its waveform is still made.
 */
import { ensureWaveform } from '../../audio/waveform.ts'
import { getRecordingState } from '../../database/recordingState.ts'
import { WORKBENCH_INDEX_DB_PATH } from '../../filesystem/paths.ts'
import { buildCompositeSource } from '../../library/buildSource.ts'
import { describeRecording, originalIdsOf } from '../../library/describeRecordings.ts'
import { LIBRARY_LIMIT } from '../../library/library.ts'
import type { PeaksResponse } from '../../shared/apiRecording.ts'
import { syncedStoreExists } from '../../voice-memos/syncedStore.ts'
import type { VoiceMemoRecord } from '../../voice-memos/types.ts'
import { answerFailures } from '../answerFailures.ts'
import { ensureBrowserAudio } from '../browserAudio.ts'
import { forRecording, NO_AUDIO, RECORDING_NOT_FOUND, withAudio } from '../forRecording.ts'
import { indexTag } from '../libraryTag.ts'
import { libraryJson, listLibrary } from '../listLibrary.ts'
import { sendError, sendJson, sendJsonBytes, sendText } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import { streamFile } from '../streamFile.ts'

const NO_SOURCES = 'No ingest sources are configured. Add Voice Memos, an import folder, or Apple Notes.'
/** Listings are counted anew by each process. */
const STARTED_AT = Date.now()

function limitOf(url: URL) {
  // A missing or empty limit gives 0 and text gives NaN, and neither is above 0, so both fall back
  // to LIBRARY_LIMIT, as -1 does. Cutting comes before the comparison: 2.9 becomes 2, and 0.5
  // counts as no limit.
  const limit = Math.trunc(Number(url.searchParams.get('limit')))
  return limit > 0 ? limit : LIBRARY_LIMIT
}

/** Tells a list that is still the same from a new one, at little more cost than asking the sources. */
function tagOf(revision: number, kind: string, limit: number) {
  // Null means that the index has no tag to give at the moment; the list is then sent without an
  // ETag and isn't kept. The kind and limit belong in the tag because they alter the JSON even
  // when the records stay the same.
  const index = indexTag(WORKBENCH_INDEX_DB_PATH)
  return index === null ? null : `"${STARTED_AT}-${revision}-${kind}-${limit}-${index}"`
}

async function sendLibrary({ server, request, response, url }: ApiCall) {
  const { kind, importFolderPath, appleNotesFolder } = buildCompositeSource()
  const limit = limitOf(url)
  // The totals are of everything, so a small limit reads no less.
  const { records, revision } = await server.library.list()
  const hasSources = syncedStoreExists() || importFolderPath || appleNotesFolder
  // What the user made in the app, or the phone sent, is there also on a Mac that has nothing to read.
  if (!hasSources && !records.length) return sendError(response, 503, NO_SOURCES)
  const tag = tagOf(revision, kind, limit)
  if (tag !== null && request.headers['if-none-match'] === tag) {
    response.writeHead(304, { ETag: tag }).end()
    return
  }
  if (tag === null || server.listed?.tag !== tag) {
    // Two lists of a large library needn't be in memory at once.
    delete server.listed
    const json = server.withIndex((index) =>
      libraryJson({ source: kind, ...listLibrary(index, records, limit, server.placed) }),
    )
    if (tag === null) return sendJsonBytes(response, 200, await json)
    // What is kept is the promise, stored before anything waits for it. A second request with the
    // same tag that arrives meanwhile waits for the same work and doesn't start its own.
    server.listed = { tag, json }
  }
  const json = await server.listed.json.catch((error) => {
    // The next window that asks tries again.
    delete server.listed
    throw error
  })
  response.setHeader('ETag', tag)
  sendJsonBytes(response, 200, json)
}

async function sendRecording({ server, response }: ApiCall, record: VoiceMemoRecord) {
  const { sourceId } = record
  // The index is used twice: here for the state and the ids of the originals, and again for the
  // description once those have been fetched. An original that the library can't find is simply
  // absent from the map.
  const { isDeleted, originalIds } = server.withIndex((index) => ({
    isDeleted: getRecordingState(index, sourceId) === 'deleted',
    originalIds: originalIdsOf(index, sourceId),
  }))
  if (isDeleted) return sendError(response, 404, RECORDING_NOT_FOUND)

  const originals = new Map<string, VoiceMemoRecord>()
  for (const id of originalIds) {
    const original = await server.library.findWhole(id)
    if (original) originals.set(id, original)
  }
  const recording = server.withIndex((index) => describeRecording(index, record, originals))
  sendJson(response, 200, recording)
}

async function sendAudio({ server, request, response, params: { id = '' } }: ApiCall) {
  const record = await server.library.find(id)
  const state = record && server.withIndex((index) => getRecordingState(index, record.sourceId))
  // Only 'deleted' is refused, so an archived recording still plays.
  if (!record || state === 'deleted') return sendText(response, 404, RECORDING_NOT_FOUND)
  const path = await server.library.resolveAudio(record)
  if (!path) return sendText(response, 404, NO_AUDIO)

  const audio = await ensureBrowserAudio(path).catch((error) => {
    // Better a file that may not play than none: the player says so then.
    console.error('Audio prepare failed:', error)
    return { path, contentType: 'audio/mp4' }
  })
  await streamFile(request, response, audio.path, audio.contentType)
}

const sendPeaks = withAudio(async ({ server, response }, record, audioPath) => {
  const { sourceId, durationSeconds } = record
  // Takes withIndex itself and not an open index, so it can choose when to use the index around
  // the decoding. If the decoding throws, answerFailures in the route table makes it a 500.
  const envelope = await ensureWaveform(server.withIndex, { sourceId, audioPath, durationSeconds })
  const peaks: PeaksResponse = { id: sourceId, ...envelope }
  sendJson(response, 200, peaks)
})

export const libraryRoutes: Route[] = [
  { method: 'GET', path: '/api/recordings', handle: sendLibrary },
  { method: 'GET', path: '/api/recordings/:id/audio', handle: sendAudio },
  {
    method: 'GET',
    path: '/api/recordings/:id/peaks',
    handle: answerFailures(500, forRecording(sendPeaks)),
  },
  { method: 'GET', path: '/api/recordings/:id', handle: forRecording(sendRecording) },
]
