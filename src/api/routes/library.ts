import { ensureWaveform } from '../../audio/waveform.ts'
import { getRecordingState } from '../../database/recordingState.ts'
import { getSnippet } from '../../database/snippets.ts'
import { getTake } from '../../database/takes.ts'
import type { PeaksResponse } from '../../shared/apiRecording.ts'
import { buildCompositeSource } from '../../voice-memos/buildSource.ts'
import { syncedStoreExists } from '../../voice-memos/syncedStore.ts'
import type { VoiceMemoRecord } from '../../voice-memos/types.ts'
import { answerFailures } from '../answerFailures.ts'
import { ensureBrowserAudio } from '../browserAudio.ts'
import { describeRecordings } from '../describeRecordings.ts'
import { forRecording, RECORDING_NOT_FOUND } from '../forRecording.ts'
import { libraryJson, listLibrary } from '../listLibrary.ts'
import { sendError, sendJson, sendJsonBytes, sendText } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import { DEFAULT_LIMIT } from '../serverState.ts'
import { streamFile } from '../streamFile.ts'

const NO_SOURCES = 'No ingest sources are configured. Add Voice Memos, an import folder, or Apple Notes.'
const NO_AUDIO = 'Audio file missing'

function limitOf(url: URL) {
  const limit = Math.trunc(Number(url.searchParams.get('limit')))
  return limit > 0 ? limit : DEFAULT_LIMIT
}

async function sendLibrary({ server, response, url }: ApiCall) {
  const { kind, importFolderPath, appleNotesFolder } = buildCompositeSource()
  if (!syncedStoreExists() && !importFolderPath && !appleNotesFolder) {
    return sendError(response, 503, NO_SOURCES)
  }
  // The totals are of everything, so a small limit reads no less.
  const records = await server.source.listRecordings({ limit: DEFAULT_LIMIT })
  const json = server.withIndex((index) =>
    libraryJson({ source: kind, ...listLibrary(index, records, limitOf(url)) }),
  )
  sendJsonBytes(response, 200, json)
}

async function sendRecording({ server, response }: ApiCall, record: VoiceMemoRecord) {
  const { sourceId } = record
  const { isDeleted, isPart } = server.withIndex((index) => ({
    isDeleted: getRecordingState(index, sourceId) === 'deleted',
    isPart: getSnippet(index, sourceId) !== null || getTake(index, sourceId) !== null,
  }))
  if (isDeleted) return sendError(response, 404, RECORDING_NOT_FOUND)

  // Clips and takes link back to their originals, as long as those are listed.
  const library = isPart ? await server.source.listRecordings({ limit: DEFAULT_LIMIT }) : []
  const listed = new Map(library.map((other) => [other.sourceId, other]))
  const [recording] = server.withIndex((index) => [...describeRecordings(index, [record], listed)])
  sendJson(response, 200, recording)
}

async function sendAudio({ server, request, response, params: { id = '' } }: ApiCall) {
  const record = await server.findRecording(id)
  const state = record && server.withIndex((index) => getRecordingState(index, record.sourceId))
  if (!record || state === 'deleted') return sendText(response, 404, RECORDING_NOT_FOUND)
  const path = await server.source.resolveAudio(record)
  if (!path) return sendText(response, 404, NO_AUDIO)

  const audio = await ensureBrowserAudio(path).catch((error) => {
    // Better a file that may not play than none: the player says so then.
    console.error('Audio prepare failed:', error)
    return { path, contentType: 'audio/mp4' }
  })
  await streamFile(request, response, audio.path, audio.contentType)
}

async function sendPeaks({ server, response }: ApiCall, record: VoiceMemoRecord) {
  const { sourceId, durationSeconds } = record
  const audioPath = await server.source.resolveAudio(record)
  if (!audioPath) return sendError(response, 404, NO_AUDIO)
  // The envelope opens the index for itself, so whether that may be done is asked first.
  server.withIndex(() => {})
  const envelope = await ensureWaveform({ sourceId, audioPath, durationSeconds })
  const peaks: PeaksResponse = { id: sourceId, ...envelope }
  sendJson(response, 200, peaks)
}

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
