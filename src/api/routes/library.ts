import { logger } from '../../diagnostics/logger.ts'
import { getRecordingState, getRecordingStates } from '../../database/recordingState.ts'
import { getSnippet } from '../../database/snippets.ts'
import { getTake } from '../../database/takes.ts'
import { getTitleSuggestionsByIds } from '../../database/titles.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import { buildCompositeSource } from '../../voice-memos/buildSource.ts'
import { syncedStoreExists } from '../../voice-memos/syncedStore.ts'
import type { VoiceMemoRecord } from '../../voice-memos/types.ts'
import { ensureBrowserAudio } from '../browserAudio.ts'
import { describeRecordings } from '../describeRecordings.ts'
import { listLibrary } from '../listLibrary.ts'
import { sendError, sendJson, sendText } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import { DEFAULT_LIMIT } from '../serverState.ts'
import { streamFile } from '../streamFile.ts'

const NO_SOURCES = 'No ingest sources are configured. Add Voice Memos, an import folder, or Apple Notes.'
const NOT_FOUND = 'Recording not found'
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
  const library = server.withIndex((index) => listLibrary(index, records, limitOf(url)))
  sendJson(response, 200, { source: kind, ...library })
}

async function sendRecording({ server, response, params }: ApiCall) {
  const record = await server.findRecording(params.id ?? '')
}
