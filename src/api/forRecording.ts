import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { sendError } from './replies.ts'
import type { ApiCall, Route } from './route.ts'

export const RECORDING_NOT_FOUND = 'Recording not found'

type Work = (call: ApiCall, recording: VoiceMemoRecord) => Promise<void> | void

const forFound =
  (how: 'find' | 'findWhole') =>
  (handle: Work): Route['handle'] =>
  async (call) => {
    const recording = await call.server.library[how](call.params.id ?? '')
    if (!recording) return sendError(call.response, 404, RECORDING_NOT_FOUND)
    return handle(call, recording)
  }

/** For a route about the one recording that its path names, be it by the beginning of its id. */
export const forRecording = forFound('find')

/** For a route that changes the recording: half an id could name another one than was meant. */
export const forWholeRecording = forFound('findWhole')
