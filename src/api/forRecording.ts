import { existsSync } from 'node:fs'
import { isWordsOnlyId } from '../shared/sourceIds.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { sendError } from './replies.ts'
import type { ApiCall, Route } from './route.ts'
import type { ServerState } from './serverState.ts'

export const RECORDING_NOT_FOUND = 'Recording not found'
export const NO_AUDIO = 'Audio file missing'
export const WORDS_CHANGED = 'These words were changed somewhere else meanwhile.'

/** The window may not know yet that a recording has taken a words-only track's place. */
export async function idNowOf({ library }: ServerState, id: string) {
  const recording = isWordsOnlyId(id) ? await library.findWritten(id) : null
  return recording?.sourceId ?? id
}

type Work = (call: ApiCall, recording: VoiceMemoRecord) => Promise<void> | void

const forFound =
  (how: 'find' | 'findWhole' | 'findWritten' | 'findTypedOn') =>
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

/** For a route that takes what the user wrote. */
export const forWrittenRecording = forFound('findWritten')

/** For the route that takes the words typed under it. */
export const forTypedRecording = forFound('findTypedOn')

/** For a route that reads the recording's sound. */
export const withAudio =
  (handle: (call: ApiCall, recording: VoiceMemoRecord, audioPath: string) => Promise<void>): Work =>
  async (call, recording) => {
    const audioPath = await call.server.library.resolveAudio(recording)
    if (!audioPath) return sendError(call.response, 404, NO_AUDIO)
    try {
      await handle(call, recording, audioPath)
    } catch (error) {
      // Once a new recording is encoded, the file with its samples goes.
      const encoded = existsSync(audioPath) ? null : await call.server.library.resolveAudio(recording)
      if (!encoded) throw error
      await handle(call, recording, encoded)
    }
  }
