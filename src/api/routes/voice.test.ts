/*
 * Sends bodies to the voice route of a test server, from refused ones to one that is transcribed.
 * The order matters: the missing model has to be seen before the test writes one.
 */
import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { startTestServer } from '../../../test/apiServer.ts'
import { writeSpeechModel } from '../../../test/models/speechModel.ts'
import { runFfmpeg } from '../../audio/runFfmpeg.ts'
import { withTempFolder } from '../../filesystem/tempFolder.ts'
import { modelFilePath } from '../../runtime/models.ts'
import { VOICE_BODY_MAX_BYTES, voiceTempDir } from './voice.ts'

afterEach(() => vi.unstubAllEnvs())

test('a spoken command comes back as words, and leaves no sound behind', () =>
  withTempFolder('pellucrane-test-', async (folder) => {
    // The voice folder is worked out at each call, so this takes effect though the module is
    // already loaded.
    vi.stubEnv('TMPDIR', folder)
    const { ask } = await startTestServer({ recordings: [] })
    const say = async (body: Uint8Array<ArrayBuffer>) => {
      const reply = await ask('/api/voice/transcribe', { method: 'POST', body })
      return { status: reply.status, body: await reply.json() }
    }
    expect(await say(new Uint8Array())).toEqual({ status: 400, body: { error: 'Empty voice body' } })
    expect(await say(new Uint8Array(VOICE_BODY_MAX_BYTES + 1))).toEqual({
      status: 413,
      body: { error: 'Share body exceeds 2097152 bytes' },
    })
    // A body of exactly the limit, 2,097,152 bytes, passes the size check and gets as far as the
    // missing model.
    expect(await say(new Uint8Array(VOICE_BODY_MAX_BYTES))).toMatchObject({
      status: 409,
      body: { code: 'no_model' },
    })

    const model = modelFilePath('tiny') ?? ''
    mkdirSync(dirname(model), { recursive: true })
    writeSpeechModel(model, [{ from: 0, to: 1, text: 'boost 8k' }])
    const sound = join(folder, 'command.wav')
    // The sound is a plain tone of two seconds. The expected words come from the model written
    // above.
    await runFfmpeg(['-y', '-f', 'lavfi', '-i', 'sine=500:r=16000:d=2', sound])
    expect(await say(new Uint8Array(readFileSync(sound)))).toEqual({
      status: 200,
      body: { text: 'boost 8k', model: 'tiny', latencyMs: expect.any(Number) },
    })
    expect(await say(new Uint8Array(5))).toMatchObject({ status: 500, body: { code: 'failed' } })
    // By now one command succeeded and one failed, so both ways must have cleared their folder.
    expect(readdirSync(voiceTempDir())).toEqual([])
  }))
