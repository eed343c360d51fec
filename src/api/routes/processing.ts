/*
 * Answers requests to process or analyze one recording. Processing goes through a guard that holds
 * the id for as long as the work lasts, then replies either with one JSON object or with lines
 * that tell the progress and end in the result. Both forms get the same options and the same shape
 * of result. Analyzing takes neither the guard nor the stream.
 */
import { analyzeRecordingById, processRecordingById } from '../../processing/processById.ts'
import type { ProcessRecordingResult } from '../../processing/processRecording.ts'
import type { ProcessReply, ProcessStreamEvent } from '../../shared/processing.ts'
import { answerFailures } from '../answerFailures.ts'
import { streamLines } from '../ndjson.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

/** What is being processed because somebody asked for it, by the id they gave. */
export const inFlightProcess = new Set<string>()

/**
 * Moves sourceId to the top as id and drops the copy inside the analysis, so a client sees the id
 * once.
 */
function replyOf({ sourceId, analysis, ...outcome }: ProcessRecordingResult): ProcessReply {
  const { sourceId: _, ...heard } = analysis
  return { id: sourceId, analysis: heard, ...outcome }
}

async function answerProcessing({ server, request, response, url, params: { id = '' } }: ApiCall) {
  const asks = (name: string, value: string) => url.searchParams.get(name) === value
  const transcribeOnly = asks('transcribeOnly', '1')
  // A new title is the default. It is left out with retitle=0, and with transcribeOnly=1 whatever
  // retitle says: transcribeOnly=1&retitle=1 gives retitle false.
  const options = { transcribeOnly, retitle: !transcribeOnly && !asks('retitle', '0') }
  // Either the query or the Accept header is enough to get the stream.
  if (!asks('stream', '1') && !request.headers.accept?.includes('application/x-ndjson')) {
    return sendJson(response, 200, replyOf(await processRecordingById(id, options, server.withIndex)))
  }
  await streamLines<ProcessStreamEvent>(response, 'no-cache, no-transform', async (send) => {
    const result = await processRecordingById(
      id,
      {
        ...options,
        // A missing message is sent as null, since JSON would drop an undefined one and the lines
        // would differ in shape.
        onProgress: ({ phase, percent, message = null }) =>
          send({ type: 'progress', phase, percent, message }),
      },
      server.withIndex,
    )
    return { type: 'result', ...replyOf(result) }
  })
}

const processRecording = answerFailures(500, async (call) => {
  const { id = '' } = call.params
  // Nothing is awaited between this look and the add below, so two requests can't both find the id
  // free.
  if (inFlightProcess.has(id)) {
    return sendError(call.response, 409, 'This recording is already being processed.')
  }
  inFlightProcess.add(id)
  try {
    // Has to be awaited here. Returned without await, the promise would let the finally run at
    // once and free the id while the work goes on.
    await answerProcessing(call)
  } finally {
    inFlightProcess.delete(id)
  }
})

const analyzeRecording = answerFailures(500, async ({ server, response, params: { id = '' } }) => {
  const { sourceId, ...analysis } = await analyzeRecordingById(id, server.withIndex)
  sendJson(response, 200, { id: sourceId, analysis })
})

export const processingRoutes: Route[] = [
  { method: 'POST', path: '/api/recordings/:id/process', handle: processRecording },
  {
    method: 'POST',
    path: '/api/recordings/:id/analyze',
    work: 'the take being processed',
    handle: analyzeRecording,
  },
]
