/*
 * Takes `transcribeCommand` through its failures and one success with a real sound file. The steps
 * share one folder and depend on their order: no model at first, then two models, then a file that
 * isn't sound, and last no binary.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, afterEach, expect, test, vi } from 'vitest'
import { writeSpeechModel } from '../../test/models/speechModel.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { modelFilePath } from '../runtime/models.ts'
import { transcribeCommand } from './voiceCommand.ts'

const home = makeTempFolder('voice-command-test-')
afterAll(() => removeFolder(home))
afterEach(() => vi.unstubAllEnvs())

test('the smallest model writes down a command, and each failure has its code', async () => {
  const command = join(home, 'command.wav')
  const tone = ['-f', 'lavfi', '-i', 'sine=500:r=16000:d=2']
  execFileSync(ffmpegBin(), ['-v', 'error', ...tone, command])
  // Has to come before the models are written below.
  await expect(transcribeCommand(command)).rejects.toMatchObject({ code: 'no_model' })

  // Each model answers with its own name, so the text shows which one ran. The larger is written
  // first and named in the settings, and still `tiny` must win.
  for (const model of ['small', 'tiny']) {
    const path = modelFilePath(model) ?? ''
    mkdirSync(dirname(path), { recursive: true })
    writeSpeechModel(path, [{ from: 0, to: 1, text: `${model}: boost 8k` }])
  }
  vi.stubEnv('WHISPER_MODEL', 'small')
  expect(await transcribeCommand(command)).toMatchObject({ text: 'tiny: boost 8k', model: 'tiny' })

  const notSound = join(home, 'no-sound.wav')
  writeFileSync(notSound, 'no sound')
  const failure = { name: 'VoiceTranscribeError', code: 'failed', message: /failed to read audio file/ }
  await expect(transcribeCommand(notSound)).rejects.toMatchObject({
    ...failure,
    message: expect.stringMatching(failure.message),
  })
  // The binary is looked for before any model, so the models still on disk don't change this code.
  vi.stubEnv('WHISPER_CPP_BIN', join(home, 'none'))
  await expect(transcribeCommand(command)).rejects.toMatchObject({ code: 'no_binary' })
})
