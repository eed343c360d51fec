/*
 * Runs the small made-up models through the real runtimes, whisper-cli, node-llama-cpp and
 * transformers.js, to show that these load the files and answer as scripted. Each test writes its
 * model into a temporary folder, lets the runtime read it there and compares the outcome.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { AutoProcessor, ClapAudioModelWithProjection, env } from '@huggingface/transformers'
import { getLlama, LlamaChatSession, QwenChatWrapper } from 'node-llama-cpp'
import { expect, test } from 'vitest'
import { withTempFolder } from '../../src/filesystem/tempFolder.ts'
import { whisperCppBin } from '../../src/runtime/binaries.ts'
import { runChild } from '../../src/runtime/runChild.ts'
import { int32 } from './bytes.ts'
import { writeEmbeddingModel } from './embeddingModel.ts'
import { type SpokenLine, writeSpeechModel } from './speechModel.ts'
import { writeTitleModel } from './titleModel.ts'

/**
 * A WAV file of 16-bit mono samples at 16 kHz, so 32,000 bytes a second. Two of the header's
 * numbers pack a pair of 16-bit fields each: 0x10001 is PCM with one channel, 0x100002 is 2 bytes
 * a frame with 16 bits a sample. Five seconds give 160,000 bytes of data and a RIFF size of
 * 160,036.
 */
function silentWav(seconds: number) {
  const samples = Buffer.alloc(seconds * 32_000)
  return Buffer.concat([
    Buffer.from('RIFF'),
    int32(36 + samples.length),
    Buffer.from('WAVEfmt '),
    int32(16, 0x10001, 16_000, 32_000, 0x100002),
    Buffer.from('data'),
    int32(samples.length),
    samples,
  ])
}

const transcribe = (script: SpokenLine[], seconds: number) =>
  withTempFolder('pellucrane-speech-', async (folder) => {
    const model = join(folder, 'model.bin')
    const sound = join(folder, 'sound.wav')
    const output = join(folder, 'output')
    writeSpeechModel(model, script)
    writeFileSync(sound, silentWav(seconds))
    await runChild(whisperCppBin(), ['-m', model, '-f', sound, '-ojf', '-of', output, '-l', 'auto', '-np'])
    const { transcription } = JSON.parse(readFileSync(`${output}.json`, 'utf8')) as {
      transcription: { text: string; offsets: { from: number; to: number } }[]
    }
    // The offsets are in milliseconds, while the script is in seconds.
    return transcription.map(({ text, offsets }) => [offsets.from, offsets.to, text])
  })

test('the speech model says its lines at their times, again after 30 seconds', async () => {
  // The late start makes the writer put a wordless line before the first. The repeated text checks
  // that equal lines are still told apart by their place.
  const script = [
    { from: 2.5, to: 5, text: 'I walked out' },
    { from: 5, to: 8.3, text: 'and everything was still' },
    { from: 9, to: 11, text: 'and everything was still' },
  ]
  // The second window begins at 30 s, so 2.5 s comes back as 32.5 s. The third line would start at
  // 39 s, after the sound's 36, and is missing.
  expect(await transcribe(script, 36)).toEqual([
    [2500, 5000, ' I walked out'],
    [5000, 8300, ' and everything was still'],
    [9000, 11_000, ' and everything was still'],
    [32_500, 35_000, ' I walked out'],
    [35_000, 38_300, ' and everything was still'],
  ])
})

test('a speech model without lines hears nothing', async () => {
  // An empty script becomes one wordless line from 0 to 30 s, whose end is the very last time
  // mark, 50,364 + 1,500 = 51,864.
  expect(await transcribe([], 5)).toEqual([])
})

test('the title model gives the first answer that each field allows', async () => {
  const llama = await getLlama({ build: 'never', gpu: false, maxThreads: 1 })
  await withTempFolder('pellucrane-title-', async (folder) => {
    const path = join(folder, 'model.gguf')
    // After a quotation mark the first answer scores 2 and the second 1. The category's enum rules
    // out the first, so the second wins there. The quotation marks inside the title check that it
    // is stored in its escaped form.
    writeTitleModel(path, ['The "river" in May', 'Song Sketch'])
    const model = await llama.loadModel({ modelPath: path })
    const context = await model.createContext({ contextSize: 2048 })
    const session = new LlamaChatSession({
      contextSequence: context.getSequence(),
      chatWrapper: new QwenChatWrapper({ thoughts: 'discourage' }),
      systemPrompt: 'You label voice memos. '.repeat(100),
    })
    const grammar = await llama.createGrammarForJsonSchema({
      type: 'object',
      properties: { title: { type: 'string' }, category: { enum: ['Lyric', 'Song Sketch', 'Other'] } },
    })
    // 4,200 characters, on top of 2,300 in the system prompt, fit into 2,048 tokens because the
    // tokenizer joins runs of unknown characters.
    const prompt = 'Down by the "river" in May. '.repeat(150)
    const reply = await session.prompt(prompt, { grammar, temperature: 0, maxTokens: 64 })
    expect(JSON.parse(reply)).toEqual({ title: 'The "river" in May', category: 'Song Sketch' })
  })
  await llama.dispose()
})

test('like sounds have like vectors, whatever their loudness', async () => {
  await withTempFolder('pellucrane-embedding-', async (folder) => {
    writeEmbeddingModel(join(folder, 'clap'))
    // Set before anything is loaded, so that "clap" is looked up in this folder and a missing file
    // fails instead of being downloaded.
    env.allowRemoteModels = false
    env.localModelPath = folder
    const processor = await AutoProcessor.from_pretrained('clap')
    const model = await ClapAudioModelWithProjection.from_pretrained('clap', { dtype: 'fp32' })
    const vectorOf = async (frequency: number, loudness: number) => {
      const tone = Float32Array.from(
        { length: 48_000 },
        (_, sample) => loudness * Math.sin((2 * Math.PI * frequency * sample) / 48_000),
      )
      const { audio_embeds } = await model(await processor(tone))
      return [...(audio_embeds.data as Float32Array)]
    }
    const low = await vectorOf(220, 0.5)
    // From 0.5 to 0.1 a tone drops by about 14 dB, a shift that the model takes out by subtracting
    // the mean over the bands.
    expect(cosine(low, await vectorOf(225, 0.1))).toBeGreaterThan(0.9)
    expect(cosine(low, await vectorOf(3000, 0.5))).toBeLessThan(0.5)
  })
})

/**
 * 1 for vectors of the same direction whatever their length: [1, 2] and [2, 4] give 10 / √(5 ×
 * 20). A vector of zeros gives NaN.
 */
function cosine(a: number[], b: number[]) {
  const dot = (x: number[], y: number[]) => x.reduce((sum, value, index) => sum + value * (y[index] ?? 0), 0)
  return dot(a, b) / Math.sqrt(dot(a, a) * dot(b, b))
}
