import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { sendError } from './replies.ts'
import type { ApiCall, Route } from './route.ts'

export const RECORDING_NOT_FOUND = 'Recording not found'

/** For a route about the one recording that its path names. */
export const forRecording =
  (handle: (call: ApiCall, recording: VoiceMemoRecord) => Promise<void> | void): Route['handle'] =>
  async (call) => {
    const recording = await call.server.findRecording(call.params.id ?? '')
    if (!recording) return sendError(call.response, 404, RECORDING_NOT_FOUND)
    return handle(call, recording)
  }
