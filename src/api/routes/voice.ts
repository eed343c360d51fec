/*
 * Takes a sound as the request body and answers with what transcribeCommand makes of it. Size and
 * emptiness are checked before anything is written, and the file lives in a temporary folder of
 * its own while it is transcribed.
 */
import { writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { withTempFolder } from '../../filesystem/tempFolder.ts'
import { transcribeCommand, VoiceTranscribeError } from '../../transcription/voiceCommand.ts'
import { answerFailures } from '../answerFailures.ts'
import { readBinaryBody } from '../bodies.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

export const VOICE_BODY_MAX_BYTES = 2 * 2 ** 20
/**
 * A function, since tmpdir reads the environment each time it is called.
 */
export const voiceTempDir = () => join(tmpdir(), 'pellucrane-voice')

async function writeDownCommand({ request, response }: ApiCall) {
  const sound = await readBinaryBody(request, VOICE_BODY_MAX_BYTES)
  if (sound.length === 0) return sendError(response, 400, 'Empty voice body')
  const hear = async (folder: string) => {
    const path = join(folder, 'utterance.wav')
    await writeFile(path, sound)
    return transcribeCommand(path)
  }
  try {
    sendJson(response, 200, await withTempFolder(`${Date.now()}-`, hear, voiceTempDir()))
  } catch (error) {
    // Other errors go on to answerFailures. A missing model is a 409, every other code a 500, and
    // the code is sent along.
    if (!(error instanceof VoiceTranscribeError)) throw error
    sendError(response, error.code === 'no_model' ? 409 : 500, error.message, error.code)
  }
}

export const voiceRoutes: Route[] = [
  { method: 'POST', path: '/api/voice/transcribe', handle: answerFailures(500, writeDownCommand) },
]
