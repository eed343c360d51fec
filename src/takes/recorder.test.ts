import {
  closeSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { copyAsIs, song } from '../../test/recordUntilKilled.ts'
import { makeHeldCommand } from '../../test/standIns.ts'
import { stopClock } from '../../test/stoppedClock.ts'
import { encodeToAacM4a } from '../audio/encodeAac.ts'
import { probeFileFacts } from '../audio/fileFacts.ts'
import { wavHeader } from '../audio/floatWav.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { takeAudioFileName, takeSidecarName } from './fileNames.ts'
import { TakeBusyError, TakeRecorder } from './recorder.ts'
import type { TakeEncoder } from './saver.ts'
import { readTakeSidecar } from './sidecar.ts'

const NOW = '2026-10-22T10:00:00.000Z'
const MONO = { sampleRate: 48_000, channels: 1 }
const OF_MEMO = { ...MONO, parentSourceId: 'memo-1', inputName: ' Scarlett ', title: 'not for takes' }

const failing: TakeEncoder = async (_, outputPath) => {
  writeFileSync(outputPath, 'half')
  throw new Error('no encoder')
}

let folder: string

beforeEach(() => {
  stopClock()
  const home = makeTempFolder('pellucrane-recorder-')
  folder = join(home, 'takes')
  onTestFinished(() => removeFolder(home))
})

const start = (encode: TakeEncoder = copyAsIs) => new TakeRecorder(folder, encode, () => new Date(NOW))
const put = (name: string, content: string | Uint8Array) => writeFileSync(join(folder, name), content)

/** Half a second of a take, still open. */
function recordSome(recorder: TakeRecorder) {
  const { sourceId } = recorder.begin(OF_MEMO)
  recorder.append(sourceId, 0, song(0, 96_000))
  return sourceId
}

test('a take becomes an .m4a with its facts beside it', async () => {
  const recorder = start(encodeToAacM4a)
  const format = { sampleRate: 96_000.4, channels: 2 }
  const { sourceId, recordedAt } = recorder.begin({ ...OF_MEMO, ...format })
  expect(sourceId).toMatch(/^take:[0-9a-f-]{36}$/)
  expect(recordedAt).toBe(NOW)
  const sidecar = () => JSON.parse(readFileSync(join(folder, takeSidecarName(sourceId)), 'utf8'))
  const begun = {
    parentSourceId: 'memo-1',
    recordedAt,
    inputName: 'Scarlett',
    sampleRate: 96_000,
    channels: 2,
  }
  expect(sidecar()).toEqual({ ...begun, durationSeconds: null })

  const samples = Float32Array.from({ length: 2 * 96_000 }, (_, at) => Math.sin(at / 40))
  recorder.append(sourceId, 0, new Uint8Array(samples.buffer))
  expect(recorder.current).toEqual({ sourceId, parentSourceId: 'memo-1', seconds: 1 })
  const fileName = takeAudioFileName(sourceId)
  const saved = { sourceId, parentSourceId: 'memo-1', durationSeconds: 1, fileName, encoded: true }
  expect(await recorder.finish(sourceId)).toEqual(saved)
  expect(await recorder.finish(sourceId)).toBeNull()
  expect(sidecar()).toEqual({ ...begun, durationSeconds: 1, title: null, takeNumber: null })
  expect(readdirSync(folder)).toEqual([fileName, takeSidecarName(sourceId)])
  expect((await probeFileFacts(join(folder, fileName))).durationSeconds).toBeCloseTo(1, 1)
})

test('samples are taken once and in order, and the sender is told where the file stands', () => {
  const recorder = start()
  const { sourceId } = recorder.begin(OF_MEMO)
  const send = (offset: number, length: number, id = sourceId) => recorder.append(id, offset, song(0, length))
  expect(send(0, 4096)).toEqual({ ok: true, written: 4096 })
  expect(send(0, 4096)).toEqual({ ok: true, written: 4096 })
  expect(send(4000, 200)).toEqual({ ok: false, reason: 'offset', written: 4096 })
  expect(send(8192, 4)).toEqual({ ok: false, reason: 'offset', written: 4096 })
  expect(() => recorder.append(sourceId, 4096, Buffer.alloc(6))).toThrow('not whole frames')
  expect(send(4096, 4096)).toEqual({ ok: true, written: 8192 })
  expect(send(8192, 4, 'take:other')).toEqual({ ok: false, reason: 'unknown' })
  expect(() => recorder.begin(OF_MEMO)).toThrow(TakeBusyError)

  expect(recorder.cancel('take:other')).toBe(false)
  expect(recorder.cancel(sourceId)).toBe(true)
  expect(send(8192, 4)).toEqual({ ok: false, reason: 'unknown' })
  expect(readdirSync(folder)).toEqual([])
})

test('a new recording keeps its name, and one without a sample leaves nothing behind', async () => {
  const recorder = start()
  const fromNote = 'note:0a'
  const { sourceId } = recorder.begin({ ...OF_MEMO, parentSourceId: null, title: ' Morning ', fromNote })
  expect(sourceId).toMatch(/^rec:/)
  expect(readTakeSidecar(folder, sourceId)).toMatchObject({
    parentSourceId: null,
    title: 'Morning',
    fromNote,
  })
  expect(await recorder.finish(sourceId)).toBeNull()
  expect(readdirSync(folder)).toEqual([])
})

test.each([
  [{ sampleRate: 384_001 }, 'sample rate 384001 is out of range'],
  [{ sampleRate: Number.NaN }, 'sample rate NaN is out of range'],
  [{ sampleRate: 7_999.6 }, null],
  [{ channels: 3 }, '3 channels is out of range'],
  [{ channels: 0.4 }, '0.4 channels is out of range'],
])('a take of %j: %s', (format, refusal) => {
  const recorder = start()
  const begin = () => recorder.begin({ ...OF_MEMO, ...format })
  if (refusal) expect(begin).toThrow(new RangeError(refusal))
  else expect(begin).not.toThrow()
  recorder.closeAll()
})

test('the next start saves what a quit, a crash or a failed encode left, whatever else is broken', async () => {
  const earlier = start(failing)
  const unencoded = recordSome(earlier)
  const wavName = takeAudioFileName(unencoded, '.wav')
  expect(await earlier.finish(unencoded)).toMatchObject({ fileName: wavName, encoded: false })
  expect(readdirSync(folder)).toEqual([takeSidecarName(unencoded), wavName])
  const quit = recordSome(earlier)
  earlier.closeAll()
  expect(earlier.current).toBeNull()

  // A file that can't be opened as one.
  mkdirSync(join(folder, '.take-00.part.wav'))
  put('.take-01.part.wav', Buffer.concat([wavHeader(MONO, 0), song(0, 9600)]))
  put('.take-02.part.wav', 'cut off')
  put('take-02.meta.json', JSON.stringify({ recordedAt: NOW }))
  put('.take-03.part.wav', 'cut off, and nothing known of it')
  put('.take-04.part.m4a', 'left by an encoder')
  put('take-05.wav', wavHeader(MONO, 0))
  put('take-05.m4a', 'not readable')
  // Killed between the encode and the removal of what it was made from.
  const twice = Buffer.concat([wavHeader(MONO, 96_000), song(0, 96_000)])
  for (const name of ['take-06.wav', 'take-06.m4a']) put(name, twice)

  const saved = await start().recover()
  const ids = [quit, unencoded, 'take:01']
  expect(saved.map(({ sourceId }) => sourceId).sort()).toEqual(ids.sort())
  expect(saved.map(({ encoded }) => encoded)).toEqual([true, true, true])
  expect(readTakeSidecar(folder, quit)).toMatchObject({ parentSourceId: 'memo-1', durationSeconds: 0.5 })
  expect(readTakeSidecar(folder, 'take:01')).toMatchObject({ parentSourceId: null, durationSeconds: 0.05 })
  const whole = ids.flatMap((id) => [takeAudioFileName(id), takeSidecarName(id)])
  const untouched = ['.take-00.part.wav', '.take-03.part.wav', 'take-05.m4a', 'take-05.wav', 'take-06.m4a']
  expect(readdirSync(folder).sort()).toEqual([...whole, ...untouched].sort())
  expect(await start().recover()).toEqual([])
})

test('a take whose facts can no longer be written, as on a full disk, is safe as it is', async () => {
  const recorder = start()
  const sourceId = recordSome(recorder)
  const sidecar = join(folder, takeSidecarName(sourceId))
  removeFolder(sidecar)
  mkdirSync(sidecar)
  const fileName = takeAudioFileName(sourceId, '.wav')
  expect(await recorder.finish(sourceId)).toMatchObject({ fileName, encoded: false })
  removeFolder(sidecar)
  expect(await start().recover()).toMatchObject([{ sourceId, encoded: true }])
})

test('a take of which only a part was encoded, whatever the encoder says, keeps its samples', async () => {
  const recorder = start(async (_, outputPath) => {
    writeFileSync(outputPath, Buffer.concat([wavHeader(MONO, 48_000), song(0, 48_000)]))
  })
  const sourceId = recordSome(recorder)
  expect(await recorder.finish(sourceId)).toMatchObject({ encoded: false })
  expect(await start().recover()).toMatchObject([{ sourceId, durationSeconds: 0.5, encoded: true }])
})

test('an encoded take counts also when a busy machine takes long to look into it', async () => {
  const ffmpeg = makeHeldCommand(join(folder, '..'), 'ffmpeg', `exec '${ffmpegBin()}' "$@"`)
  vi.stubEnv('FFMPEG_PATH', ffmpeg.path)
  onTestFinished(() => void vi.unstubAllEnvs())
  const recorder = start()
  const finishing = recorder.finish(recordSome(recorder))
  await ffmpeg.hasBegun()
  vi.advanceTimersByTime(30_000)
  ffmpeg.release()
  expect(await finishing).toMatchObject({ encoded: true })
})

test('the shortest take is encoded too', async () => {
  const recorder = start(encodeToAacM4a)
  const { sourceId } = recorder.begin(OF_MEMO)
  recorder.append(sourceId, 0, Buffer.alloc(4))
  expect(await recorder.finish(sourceId)).toMatchObject({ encoded: true })
})

test('a take put in the Trash while it is encoded does not come back', async () => {
  const recorder = start(async (wavPath, outputPath) => {
    renameSync(wavPath, outputPath)
  })
  const sourceId = recordSome(recorder)
  expect(await recorder.finish(sourceId)).toMatchObject({ encoded: false })
  expect(readdirSync(folder)).toEqual([takeSidecarName(sourceId)])
})

test('takes go on being recorded and encoded while earlier ones are saved', async () => {
  mkdirSync(folder)
  put('.take-00.part.wav', Buffer.concat([wavHeader(MONO, 0), song(0, 9600)]))
  const waiting: (() => void)[] = []
  const recorder = start(async (wavPath, outputPath) => {
    writeFileSync(outputPath, readFileSync(wavPath))
    await new Promise<void>((resolve) => waiting.push(resolve))
  })
  const finishedMeanwhile = recordSome(recorder)
  const recovering = recorder.recover()
  const finishing = recorder.finish(finishedMeanwhile)
  const open = recordSome(recorder)
  expect(waiting).toHaveLength(2)
  waiting[0]?.()
  expect(await recovering).toMatchObject([{ sourceId: 'take:00' }])
  // One is being encoded, the other recorded.
  expect(await recorder.recover()).toEqual([])
  waiting[1]?.()
  expect(await finishing).toMatchObject({ encoded: true })
  expect(recorder.append(open, 96_000, song(0, 4))).toEqual({ ok: true, written: 96_004 })
  recorder.closeAll()
})

test('a second server on the same folder leaves alone what the first records and encodes', async () => {
  let encoded = () => {}
  const first = start(async (wavPath, outputPath) => {
    writeFileSync(outputPath, readFileSync(wavPath))
    await new Promise<void>((resolve) => {
      encoded = resolve
    })
  })
  const finishing = first.finish(recordSome(first))
  const open = recordSome(first)
  expect(await start().recover()).toEqual([])
  encoded()
  expect(await finishing).toMatchObject({ encoded: true })
  expect(first.append(open, 96_000, song(96_000, 192_000))).toEqual({ ok: true, written: 192_000 })
  first.closeAll()
  expect(await start().recover()).toMatchObject([{ sourceId: open, durationSeconds: 1, encoded: true }])
})

test('an encoder that outlived the crash does not write into the new encode', async () => {
  const crashed = start(failing)
  const sourceId = recordSome(crashed)
  await crashed.finish(sourceId)
  const partial = join(folder, `.${takeAudioFileName(sourceId, '.part.m4a')}`)
  const outlived = openSync(partial, 'w')
  onTestFinished(() => closeSync(outlived))
  await start(async (wavPath, outputPath) => {
    await copyAsIs(wavPath, outputPath)
    writeSync(outlived, 'old')
  }).recover()
  expect(readFileSync(join(folder, takeAudioFileName(sourceId)), 'latin1')).toMatch(/^RIFF/)
})
