/*
 * Runs the jobs that save a recording as a video or a sound file, mostly with the real tools, and
 * inspects what ends up in the Downloads folder. A test starts a job with a request, polls until
 * it is no longer running, then looks at its state and at the files. Videos are checked by
 * counting bright pixels in bands of a frame, sounds by length, codec or bytes. Small shell
 * scripts take the place of a tool where a failure or a half-written file is needed.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { makeCommand, withoutRoom } from '../../test/standIns.ts'
import { stopClock } from '../../test/stoppedClock.ts'
import { probeFileFacts } from '../audio/fileFacts.ts'
import { readMp4AudioCodec } from '../audio/mp4Codec.ts'
import { computePeaks } from '../audio/peaks.ts'
import { quietFfmpeg, runFfmpeg } from '../audio/runFfmpeg.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin, videomakeBin } from '../runtime/binaries.ts'
import { type SaveRequest, startAudioSaveJob, startVideoJob, videoJob } from './jobs.ts'

const home = makeTempFolder('video-jobs-')
afterAll(() => removeFolder(home))

/**
 * Neither folder exists at first, so a job has to make the whole path.
 */
const downloads = join(home, 'new', 'Downloads')
const saved = () => (existsSync(downloads) ? readdirSync(downloads).sort() : [])

// The folder is emptied before each test because file names depend on what is already there. The
// returned function runs after the test and also drops variables that the test itself stubbed.
beforeEach(() => {
  removeFolder(downloads)
  vi.stubEnv('PELLUCRANE_VIDEO_DIR', downloads)
  return () => vi.unstubAllEnvs()
})

/** Three seconds, of which the last is loud. */
async function makeSound(name: string, ...format: string[]) {
  const path = join(home, name)
  // A tone of about 440 Hz whose volume goes from 0.1 to 0.8 at two seconds. The inner quotes keep
  // ffmpeg from reading the commas as the start of another filter.
  const sound = "aevalsrc='sin(2764*t)*if(lt(t,2),0.1,0.8)':d=3:s=44100"
  await runFfmpeg(['-f', 'lavfi', '-i', sound, ...format, '-y', path])
  return path
}

async function ended(id: string) {
  // An unknown id has no state and would pass as ended, so callers still check what comes back.
  await expect.poll(() => videoJob(id)?.state).not.toBe('running')
  return videoJob(id)
}

/**
 * Every request gets a work folder of its own, and each test that asks for one also checks that
 * the job has removed it by the end.
 */
function requestFor(audioPath: string, title = 'Take'): SaveRequest {
  const workFolder = makeTempFolder('video-work-')
  onTestFinished(() => expect(existsSync(workFolder)).toBe(false))
  return { audioPath, title, workFolder }
}

const WIDTH = 432
const HEIGHT = 288

interface Band {
  top: number
  bottom: number
}

/**
 * Rows of the frame, counted from the top; `bottom` itself is not included.
 */
const TITLE: Band = { top: 0, bottom: 100 }
const WAVE: Band = { top: 110, bottom: 240 }
const CREDIT: Band = { top: 240, bottom: HEIGHT }

/** How many pixels of a band are bright in one colour. */
async function countPixels(path: string, at: string, { top, bottom }: Band, colour: 'red' | 'green') {
  // Asks for a single frame as bare bytes: three per pixel, row after row, with no header.
  const format = ['-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
  const { stdout } = await quietFfmpeg(['-ss', at, '-i', path, ...format])
  // Proves the frame size before the offsets below rely on it: 432 × 288 × 3 is 373,248 bytes.
  expect(stdout).toHaveLength(WIDTH * HEIGHT * 3)
  let count = 0
  // Bands are whole rows, so the wave runs from pixel 47,520 up to 103,680.
  for (let pixel = top * WIDTH; pixel < bottom * WIDTH; pixel++) {
    // Red is the first byte of a pixel and green the second. A white pixel counts for either.
    if ((stdout[pixel * 3 + (colour === 'red' ? 0 : 1)] ?? 0) > 150) count++
  }
  return count
}

test('a video has the whole sound, its title, and a wave that fills in as it plays', async () => {
  stopClock()
  const revealed: string[] = []
  const reveal = (path: string) => void revealed.push(path)
  // The title holds what could go wrong on its way: a leading `--` that looks like an option,
  // braces and `\N` that mean something in ASS subtitles, and a null character. In the file name
  // the colon, quotes, backslash and null each become a dash.
  const request = requestFor(await makeSound('take.wav'), '--quay {1}: "öppet" \\N hav 🌊\0')
  const filename = '--quay {1}- -öppet- -N hav 🌊-.mp4'
  const path = join(downloads, filename)
  expect(await ended(startVideoJob({ ...request, reveal }, 'Anna'))).toEqual({
    state: 'done',
    path,
    filename,
  })
  expect([revealed, saved()]).toEqual([[path], [filename]])
  expect((await probeFileFacts(path)).durationSeconds).toBeCloseTo(3, 1)
  const { peaks } = await computePeaks(path, 5)
  // Five peaks over three seconds cover 0.6 seconds each. The fourth spans 1.8 to 2.4 and so
  // already catches the loud part.
  expect(peaks.map((peak) => peak > 0.5)).toEqual([false, false, false, true, true])

  expect(await countPixels(path, '0', TITLE, 'red')).toBeGreaterThan(200)
  expect(await countPixels(path, '0', CREDIT, 'red')).toBeGreaterThan(10)
  const green = (at: string) => countPixels(path, at, WAVE, 'green')
  // Nothing is filled at the start. Between 2.2 and 2.9 the wave passes through its loud part,
  // which is why the green more than doubles.
  const [start, late, end] = [await green('0'), await green('2.2'), await green('2.9')]
  expect(start).toBe(0)
  expect(late).toBeGreaterThan(0)
  expect(end).toBeGreaterThan(2 * late)
})

test("where ffmpeg can't write, a video has its wave alone; it never tells what the recording was called", async () => {
  const audioPath = await makeSound('named.m4a', '-metadata', 'title=Harbour Street 12')
  // As a new ffmpeg does, it stumbles over an option without a name before it looks for the filter.
  const refuse = `case "$*" in
    *ass=filename=*) echo "No such filter: 'ass'" >&2; exit 1 ;;
    *ass=*) echo "No option name near 'words.ass'" >&2; exit 1 ;;
  esac; exec '${ffmpegBin()}' "$@"`
  // The script refuses any call with an `ass` filter and hands all others to the real ffmpeg, so
  // only the writing fails.
  vi.stubEnv('FFMPEG_PATH', makeCommand(home, 'ffmpeg', refuse))
  const job = await ended(startVideoJob(requestFor(audioPath), null))
  const path = job?.state === 'done' ? job.path : ''
  expect(await countPixels(path, '0', TITLE, 'red')).toBe(0)
  expect(await countPixels(path, '2.9', WAVE, 'green')).toBeGreaterThan(0)
  // Searches the bytes of the whole file, so the name would be found in any tag that holds it as
  // plain text.
  expect(readFileSync(path).includes('Harbour')).toBe(false)
})

/**
 * Hashes the encoded packets without decoding them. Equal hashes mean that the sound was not
 * encoded again, even if the container around it differs.
 */
const packetsOf = async (path: string) =>
  (await quietFfmpeg(['-i', path, '-c', 'copy', '-f', 'md5', '-'])).stdout.toString()

test("a recording's own file is saved as it is, or as near to it as an .m4a can be", async () => {
  stopClock()
  const save = async (name: string, ...format: string[]) => {
    const audioPath = await makeSound(name, ...format)
    const job = await ended(startAudioSaveJob(requestFor(audioPath), { asIs: true }))
    // Saving moves a finished file, so this makes sure that it was not the recording itself.
    expect(existsSync(audioPath)).toBe(true)
    return { audioPath, path: job?.state === 'done' ? job.path : '' }
  }
  // The capital extension must still count as an .m4a, which is copied byte for byte.
  const m4a = await save('own.M4A')
  expect(readFileSync(m4a.path).equals(readFileSync(m4a.audioPath))).toBe(true)
  // Here the container changes but the packets stay, while the FLAC below has to be encoded anew
  // and comes out as `mp4a`.
  const qta = await save('memo.qta', '-c:a', 'aac', '-f', 'mov')
  expect(await packetsOf(qta.path)).toBe(await packetsOf(qta.audioPath))
  const flac = await save('old.flac')
  expect(readMp4AudioCodec(flac.path)).toBe('mp4a')
  expect((await probeFileFacts(flac.path)).durationSeconds).toBeCloseTo(3, 1)
  // All three have the same title and get numbers in turn. A space sorts before a dot, so the
  // plain name comes last.
  expect(saved()).toEqual(['Take 2.m4a', 'Take 3.m4a', 'Take.m4a'])
})

test('saves of one name never touch each other, nor what was there', async () => {
  stopClock()
  mkdirSync(downloads, { recursive: true })
  // Takes the second name in advance: the three saves have to step over it and end up as the plain
  // name, 3 and 4.
  writeFileSync(join(downloads, 'Take 2.m4a'), 'mine')
  const audioPath = await makeSound('take.wav')
  const start = () => startAudioSaveJob(requestFor(audioPath), { asIs: false })
  // All three jobs are started before any is awaited, so they compete for the same names.
  await Promise.all([start(), start(), start()].map(ended))
  expect(saved()).toEqual(['Take 2.m4a', 'Take 3.m4a', 'Take 4.m4a', 'Take.m4a'])
  expect(readFileSync(join(downloads, 'Take 2.m4a'), 'utf8')).toBe('mine')
  const lengths = ['Take.m4a', 'Take 3.m4a', 'Take 4.m4a'].map((name) =>
    probeFileFacts(join(downloads, name)),
  )
  // Full lengths show that no save was cut short or written over by another.
  for (const { durationSeconds } of await Promise.all(lengths)) expect(durationSeconds).toBeCloseTo(3, 1)
})

describe('with a tool of a few lines', () => {
  // In these scripts `$2` is the path where the tool should leave its file.
  const playTool = (script: string) => vi.stubEnv('VIDEOMAKE_PATH', makeCommand(home, 'tool', script))

  test('nothing is in the Downloads folder before the file is whole', async () => {
    // The first output breaks off in the middle of a line, so progress has to be read by whole
    // lines and not by chunks. The script then waits for the file `go`, which holds the job still
    // while its output is half written.
    playTool(`printf '{"progress":0.4}\\n{"prog'; echo half > "$2"
      while [ ! -e '${home}/go' ]; do sleep 0.05; done; printf 'ress":1.4}\\n'; echo whole > "$2"`)
    const id = startVideoJob(requestFor('/sound.m4a'), null)
    await expect.poll(() => videoJob(id)).toEqual({ state: 'running', progress: 0.4 })
    expect(saved()).toEqual([])
    writeFileSync(join(home, 'go'), '')
    expect(await ended(id)).toMatchObject({ filename: 'Take.mp4' })
    expect(readFileSync(join(downloads, 'Take.mp4'), 'utf8')).toBe('whole\n')
  })

  test.each([
    ['echo half > "$2"; echo " Error: no sound " >&2; exit 3', "Couldn't make the video. (no sound)"],
    ['echo half > "$2"; exit 2', "Couldn't make the video. (videomake failed (2))"],
    [': > "$2"', "Couldn't make the video. (videomake failed (0))"],
  ])('`%s` saves nothing', async (script, error) => {
    // The message comes from the error output, without its `Error:` and outer spaces, or else
    // names the exit code. An empty file is a failure even when the tool exits with 0.
    playTool(script)
    expect(await ended(startVideoJob(requestFor('/sound.m4a'), null))).toEqual({ state: 'failed', error })
    expect(saved()).toEqual([])
  })

  test('a recording that is too long is told with its length', async () => {
    // 754.4 seconds are twelve minutes and 34 seconds, with the fraction dropped.
    playTool('echo \'{"tooLong":754.4}\'; exit 2')
    expect(await ended(startVideoJob(requestFor('/sound.m4a'), null))).toEqual({
      state: 'failed',
      code: 'too_long',
      error:
        'This is 12:34 long. A video can be up to 10 minutes: frame the part you want on the waveform and save the clip as a video.',
    })
  })
})

test.each([
  ['video', (request: SaveRequest) => startVideoJob(request, null)],
  ['sound', (request: SaveRequest) => startAudioSaveJob(request, { asIs: false })],
])('a full disk is told, and leaves no half %s', async (_, start) => {
  const audioPath = await makeSound('take.wav')
  // Stubbed for both rows, so the video and the sound run out of room in the same way.
  vi.stubEnv('VIDEOMAKE_PATH', makeCommand(home, 'full', withoutRoom(videomakeBin())))
  expect(await ended(start(requestFor(audioPath)))).toMatchObject({ state: 'failed' })
  expect(saved()).toEqual([])
})

test.skipIf(!existsSync('/dev/shm'))('on another disk a file appears whole, too', async () => {
  // `/dev/shm` is a file system in memory on Linux. A plain rename can't cross from one file
  // system to another, so the file has to be copied there.
  const elsewhere = makeTempFolder('downloads-', '/dev/shm')
  onTestFinished(() => removeFolder(elsewhere))
  vi.stubEnv('PELLUCRANE_VIDEO_DIR', elsewhere)
  const audioPath = await makeSound('take.m4a')
  await ended(startAudioSaveJob(requestFor(audioPath), { asIs: true }))
  // The whole listing is compared, so a partial copy left under another name would fail the test
  // too.
  expect(readdirSync(elsewhere)).toEqual(['Take.m4a'])
  expect(readFileSync(join(elsewhere, 'Take.m4a')).equals(readFileSync(audioPath))).toBe(true)
})
