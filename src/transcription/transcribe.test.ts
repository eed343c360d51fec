import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type SpokenLine, writeSpeechModel } from '../../test/models/speechModel.ts'
import { makeCommand, useStandIns, withoutRoom } from '../../test/standIns.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin, whisperCppBin } from '../runtime/binaries.ts'
import { modelFilePath } from '../runtime/models.ts'
import { cleanupSampleBundle, extractFullAudioForTranscription } from './sample.ts'
import { transcribeAudioSample, transcribeModeForStyle } from './transcribe.ts'

const home = makeTempFolder('transcribe-test-')
const temp = join(home, 'temp')
afterAll(() => removeFolder(home))

beforeEach(() => {
  mkdirSync(temp)
  vi.stubEnv('TMPDIR', temp)
  vi.stubEnv('WHISPER_MODEL', 'tiny')
})

afterEach(() => {
  vi.unstubAllEnvs()
  const left = readdirSync(temp).filter((name) => !name.startsWith('pellucrane-stand-ins-'))
  // Removed before the assertion, since a folder left by a failing test would make the next
  // `mkdirSync` throw as well.
  rmSync(temp, { recursive: true })
  expect(left).toEqual([])
})

const modelPath = modelFilePath('tiny') ?? ''

function speechModel(lines: readonly SpokenLine[]) {
  mkdirSync(dirname(modelPath), { recursive: true })
  writeSpeechModel(modelPath, lines)
}

/** A file that sounds from each time to the next, as loud as a voice unless told otherwise. */
function makeSound(
  name: string,
  seconds: number,
  spans: readonly (readonly [number, number])[],
  loudness = 0.3,
) {
  const path = join(home, name)
  // Each `between` is 1 inside its span and 0 outside, so their sum switches the tone on and off.
  // Overlapping spans would add up and double the loudness.
  const sounding = spans.map(([from, to]) => `between(t,${from},${to})`).join('+')
  const source = `aevalsrc='${loudness}*sin(6283*t)*(${sounding})':s=16000:d=${seconds}`
  execFileSync(ffmpegBin(), ['-v', 'error', '-f', 'lavfi', '-i', source, '-y', path])
  return path
}

/** Where a file sounds, found in its samples. */
function soundsIn(wavPath: string) {
  const wav = readFileSync(wavPath)
  // Skips the four letters of the chunk's name and the four bytes of its size.
  const samples = wav.subarray(wav.indexOf('data') + 8)
  // 320 samples of two bytes at 16 kHz are 640 bytes, or 0.02 s. The reading holds for 16-bit mono
  // at that rate, where a second takes 32,000 bytes.
  const hop = 320
  const spans: { from: number; to: number }[] = []
  for (let at = 0; at + 2 * hop <= samples.length; at += 2 * hop) {
    const loud = Array.from({ length: hop }, (_, index) => samples.readInt16LE(at + 2 * index))
    if (Math.max(...loud) < 1000) continue
    const from = at / 32_000
    const last = spans.at(-1)
    // Gaps shorter than 0.1 s are bridged, so a brief dip doesn't cut one sound in two.
    if (last && from - last.to < 0.1) last.to = from + 0.02
    else spans.push({ from, to: from + 0.02 })
  }
  return spans
}

const texts = ['I walked out', 'and everything was still']

test.each([
  ['whisper_cpp', 'lyrics', 'tiny'],
  ['whisper_local', 'lyrics', 'tiny'],
  ['apple-speech', 'speech', 'SpeechTranscriber en_US'],
] as const)('%s writes down lines where they are, also after a cut intro', async (backend, mode, model) => {
  const standIns = useStandIns()
  vi.stubEnv('TITLE_TRANSCRIBE_BACKEND', backend)
  vi.stubEnv('WHISPER_BIN', standIns.pathOf('whisper'))
  vi.stubEnv('SPEECHTRANSCRIBE_PATH', standIns.pathOf('speechtranscribe'))
  const spans = [
    [6, 8],
    [9.5, 12],
  ] as const
  const take = makeSound(`${backend}.m4a`, 16, spans)

  const bundle = await extractFullAudioForTranscription(take, 16)
  // The spans are measured in the trimmed file, because that is the clock the backends work on.
  const lines = soundsIn(bundle.combinedPath).map((span, index) => ({ ...span, text: texts[index] ?? '' }))
  // The first tone begins at 6 s in the take, so a start below 1 s proves that the intro was cut.
  expect(lines[0]?.from).toBeLessThan(1)
  speechModel(lines)
  standIns.answer('whisper', JSON.stringify(lines))
  standIns.answer('speechtranscribe', JSON.stringify(lines))
  // Without this offset the lines would come back on the trimmed file's clock and miss their
  // places in the recording.
  const startSeconds = bundle.samples[0]?.startSeconds ?? 0
  const result = await transcribeAudioSample(bundle.combinedPath, { startSeconds, mode })
  cleanupSampleBundle(bundle)

  expect(result).toMatchObject({
    backend,
    model,
    text: texts.join('\n'),
    segments: texts.map((text) => ({ text })),
  })
  // Compared with the spans of the untrimmed take, 6 and 9.5 s, and not with those found in the
  // cut file.
  const misplaced = result.segments.map(({ t }, index) => Math.abs(t - (spans[index]?.[0] ?? 0)))
  expect(Math.max(...misplaced)).toBeLessThan(0.1)
})

test('a take too quiet for speech may still be sung', async () => {
  speechModel([{ from: 0, to: 2, text: 'I walked out' }])
  // A peak of 0.0045 is about -47 dBFS. The same file gives no words without a mode and its line
  // when heard as lyrics.
  const quiet = makeSound('quiet.wav', 3, [[0, 3]], 0.0045)
  expect(await transcribeAudioSample(quiet)).toMatchObject({ text: '', segments: [], backend: 'whisper_cpp' })
  expect(await transcribeAudioSample(quiet, { mode: 'lyrics' })).toMatchObject({ text: 'I walked out' })
  expect(['Sung', 'Mixed', 'Spoken', 'Guitar', null].map(transcribeModeForStyle)).toEqual([
    ...['lyrics', 'lyrics', 'speech', 'speech', 'speech'],
  ])
})

describe('what goes wrong', () => {
  // Made while the tests are collected, before any hook or stub, so the cases that replace ffmpeg
  // still have a sound to work with.
  const sound = makeSound('sound.wav', 2, [[0, 2]])
  const notSound = join(home, 'full.wav')
  writeFileSync(notSound, 'no sound')

  test('a model that is not there is named', async () => {
    rmSync(modelPath, { force: true })
    await expect(transcribeAudioSample(sound)).rejects.toThrow(
      'Whisper model "tiny" is not downloaded yet. Download it in Settings › General.',
    )
  })

  test('audio that no tool can read is a failure, though each ends well', async () => {
    speechModel([])
    // Exit code 0 is among those accepted, so success can't be judged by the code alone.
    await expect(transcribeAudioSample(notSound)).rejects.toThrow(
      /^whisper-cli failed \((0|11)\): error: failed to read audio file '.*full.wav'$/,
    )
    vi.stubEnv('TITLE_TRANSCRIBE_BACKEND', 'whisper_local')
    vi.stubEnv('WHISPER_BIN', useStandIns().pathOf('whisper'))
    await expect(transcribeAudioSample(notSound)).rejects.toThrow(/^whisper failed \(0\): .*Invalid data/s)
  })

  // The tool is a function so that it is looked up inside the running test, after `beforeEach` has
  // set up the temp folder.
  test.each([
    ['whisper_cpp', 'WHISPER_CPP_BIN', whisperCppBin, 'the transcript is an empty file'],
    ['whisper_local', 'WHISPER_BIN', () => useStandIns().pathOf('whisper'), 'No space left on device'],
  ])('on a full disk %s fails, though it ends well', async (backend, variable, tool, reason) => {
    speechModel([{ from: 0, to: 2, text: 'I walked out' }])
    vi.stubEnv('TITLE_TRANSCRIBE_BACKEND', backend)
    // `tool()` is evaluated before the variable is replaced, so the wrapper is built around the
    // real command and not around itself.
    vi.stubEnv(variable, makeCommand(home, 'without-room', withoutRoom(tool())))
    await expect(transcribeAudioSample(sound, { mode: 'lyrics' })).rejects.toThrow(reason)
  })

  test("a take never gets another's words", async () => {
    vi.stubEnv('TITLE_TRANSCRIBE_BACKEND', 'whisper_local')
    vi.stubEnv('WHISPER_BIN', makeCommand(home, 'hears-nothing', 'exit 0'))
    // Has the base name of the sound, as a transcript from an earlier run might, while the tool
    // itself writes nothing.
    const leftover = join(temp, 'sound.json')
    writeFileSync(leftover, JSON.stringify({ text: 'of another take' }))
    expect(await transcribeAudioSample(sound)).toMatchObject({ text: '', segments: [] })
    rmSync(leftover)
  })

  const pidFile = join(home, 'pid')
  // Drops a half-written file into the working folder, if there is one, then records the shell's
  // process id. The id is moved into place once written, so that the waiting test can't read an
  // empty file.
  const startWriting = `touch "$TMPDIR"/pellucrane-tx-*/half.json 2>/dev/null; echo $$ > '${pidFile}.new'; mv '${pidFile}.new' '${pidFile}'`

  test.each([
    ['whisper_cpp', 'lyrics', 'WHISPER_CPP_BIN'],
    ['whisper_local', 'lyrics', 'WHISPER_BIN'],
    ['apple-speech', 'speech', 'SPEECHTRANSCRIBE_PATH'],
    ['the measurement before them', 'lyrics', 'FFMPEG_PATH'],
  ] as const)('%s leaves nothing behind when cancelled', async (backend, mode, variable) => {
    speechModel([])
    // An id left by the previous row would end the wait below before this row's tool has started.
    rmSync(pidFile, { force: true })
    vi.stubEnv('TITLE_TRANSCRIBE_BACKEND', backend)
    // `exec` keeps the shell's process id, so the recorded id is that of the sleeping command.
    vi.stubEnv(variable, makeCommand(home, backend, `${startWriting}; exec sleep 600`))
    const control = new AbortController()
    const running = transcribeAudioSample(sound, { mode, signal: control.signal })
    // Aborting earlier could end the run before the tool starts, and then nothing would be shown
    // about stopping it.
    await expect.poll(() => existsSync(pidFile)).toBe(true)
    control.abort()
    await expect(running).rejects.toThrow('aborted')
    // Signal 0 sends nothing and just asks whether the process exists; `ESRCH` means that it's
    // gone.
    expect(() => process.kill(Number(readFileSync(pidFile, 'utf8')), 0)).toThrow('ESRCH')
  })

  test('a tool that fails half-way leaves nothing behind but its reason', async () => {
    speechModel([])
    // The half-written file is made before the failure, so the `afterEach` check shows whether the
    // folder went too.
    vi.stubEnv('WHISPER_CPP_BIN', makeCommand(home, 'fails', `${startWriting}; echo no memory >&2; exit 3`))
    await expect(transcribeAudioSample(sound)).rejects.toThrow('whisper-cli failed (3): no memory')
  })
})
