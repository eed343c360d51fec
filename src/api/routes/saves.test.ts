/*
 * Saves sound and video through the server and looks at the files that arrive in Downloads.
 * Requests go out as the window sends them: a POST starts a job, and its status is asked for until
 * it has ended. Real sounds made with ffmpeg give the files a length that can be measured. The
 * tests also check that the temporary folder is left empty, that refused requests leave nothing
 * behind, and how a saved file is shown to the user.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { openServerIndex, recordingOf, startTestServer } from '../../../test/apiServer.ts'
import { makeCommand } from '../../../test/standIns.ts'
import { stopClock } from '../../../test/stoppedClock.ts'
import { probeFileFacts } from '../../audio/fileFacts.ts'
import { runFfmpeg } from '../../audio/runFfmpeg.ts'
import { updateUserTitle } from '../../database/titleSuggestions.ts'
import { WORKBENCH_HOME } from '../../filesystem/paths.ts'
import { pretendPlatform } from '../../runtime/hostPlatform.ts'
import { writeSettings } from '../../settings/settings.ts'
import { shareTempDir } from '../../share/shareTempDir.ts'
import type { VideoJob } from '../../shared/videoJob.ts'

const downloads = join(WORKBENCH_HOME, 'Downloads')
const own = join(WORKBENCH_HOME, 'take.m4a')
/**
 * A folder that was never made counts as empty, so a test needn't care whether it exists.
 */
const namesIn = (folder: string) => (existsSync(folder) ? readdirSync(folder) : [])

afterEach(() => void vi.unstubAllEnvs())

/** A library of an 8-second recording and one whose file is gone. */
async function startSaving({ inDesktopApp = true } = {}) {
  stopClock()
  mkdirSync(WORKBENCH_HOME, { recursive: true })
  await runFfmpeg(['-y', '-f', 'lavfi', '-i', 'sine=d=8', own])
  const recordings = [
    recordingOf('quay', { durationSeconds: 8, resolvedBackupPath: own }),
    recordingOf('lost'),
  ]
  const revealed: string[] = []
  // Outside the desktop app this is false, and spreading false adds nothing, so the server gets no
  // revealFile at all.
  const hooks = inDesktopApp && { revealFile: (path: string) => void revealed.push(path) }
  const { ask } = await startTestServer({ recordings, ...hooks })
  // Saved files are named after this title.
  updateUserTitle(openServerIndex(), 'quay', 'Over the quay')

  const send = async (path: string, query: Record<string, string>, body?: Buffer) => {
    const url = `/api/${path}?${new URLSearchParams(query)}`
    const reply = await ask(url, { method: 'POST', ...(body && { body }) })
    return { status: reply.status, body: (await reply.json()) as { jobId: string } }
  }
  const status = async (id: string) =>
    (await (await ask(`/api/video/status?id=${id}`)).json()) as VideoJob & { error?: string }
  /** Follows the job as the window does. */
  const save = async (...request: Parameters<typeof send>) => {
    const { status: started, body } = await send(...request)
    expect(started).toBe(202)
    // Waits for done and failed alike, so a failed job comes back with its error and doesn't run
    // into the poll's time limit.
    await expect.poll(async () => (await status(body.jobId)).state).not.toBe('running')
    return status(body.jobId)
  }
  return { send, status, save, revealed }
}

test('sound is saved under its title: the very file, a part of it, or what the window made of it', async () => {
  const { save, revealed } = await startSaving()
  const upload = join(WORKBENCH_HOME, 'upload.wav')
  await runFfmpeg(['-y', '-f', 'lavfi', '-i', 'sine=d=2:r=48000', upload])
  const part = { startSeconds: '3', endSeconds: '6' }
  const wav = readFileSync(upload)
  // Sent under the very names that the work itself might use.
  const names = { filename: 'audio.wav', recordingId: 'quay' }
  // Awaited one after another, because the numbers in the file names depend on the order. Without
  // and with (part) are counted apart, and the trimmed one counts as a whole sound although it has
  // a start and an end.
  const jobs = [
    await save('audio-save', { original: '1', recordingId: 'quay' }),
    await save('audio-save', { recordingId: 'quay', ...part }),
    await save('audio-save', names, wav),
    await save('audio-save', { ...names, part: '1' }, wav),
    await save('audio-save', {}, wav),
    await save('audio-save', { recordingId: 'quay', startSeconds: '7.2', endSeconds: '7.9', trim: '1' }),
  ]
  const lengths = jobs.map(async (job) => {
    // Throws the job's own error, which says more than a wrong name or length would.
    if (job.state !== 'done') throw new Error(job.error)
    // Rounded to tenths, since encoding may shift the length a little: 0.7 still reads as 0.7.
    return [job.filename, Math.round(10 * ((await probeFileFacts(job.path)).durationSeconds ?? 0)) / 10]
  })
  expect(await Promise.all(lengths)).toEqual([
    ['Over the quay.m4a', 8],
    ['Over the quay (part).m4a', 3],
    ['Over the quay 2.m4a', 2],
    ['Over the quay (part) 2.m4a', 2],
    ['Untitled.m4a', 2],
    // As long as the trim left it.
    ['Over the quay 3.m4a', 0.7],
  ])
  // Byte for byte the recording's own file, so asking for the original doesn't encode it anew.
  expect(readFileSync(join(downloads, 'Over the quay.m4a')).equals(readFileSync(own))).toBe(true)
  expect(revealed).toHaveLength(6)
  expect(namesIn(shareTempDir())).toEqual([])
})

test('a video of a part is that part alone, and tells strangers the first name only', async () => {
  const { save, revealed } = await startSaving()
  writeSettings({ profile: { firstName: 'Anna', lastName: 'Berg' } })
  const told = join(WORKBENCH_HOME, 'told')
  // Stands in for the video tool. It writes down its arguments, each followed by a bar, and copies
  // its first file to its second, so the length of the result is that of the sound it was given.
  const tool = `printf '%s|' "$@" > '${told}'; cp "$1" "$2"`
  vi.stubEnv('VIDEOMAKE_PATH', makeCommand(WORKBENCH_HOME, 'videomake', tool))
  const part = { recordingId: 'quay', startSeconds: '1', endSeconds: '3' }
  const job = await save('video', { ...part, reveal: '0' })
  expect(job).toMatchObject({ state: 'done', filename: 'Over the quay (part).mp4' })
  // From second 1 to second 3 makes 2 seconds, give or take 0.05.
  expect((await probeFileFacts(job.state === 'done' ? job.path : '')).durationSeconds).toBeCloseTo(2, 1)
  expect(revealed).toEqual([])
  // Tied to the end of the arguments, with a bar right after the first name, so the last name
  // can't have slipped in.
  expect(readFileSync(told, 'utf8')).toMatch(
    /\|--title\|Over the quay \(part\)\|--sender\|Anna\|--max-seconds\|600\|$/,
  )
  await save('video', { ...part, title: ` ${'a'.repeat(400)} ` })
  // The blanks are trimmed and 400 letters cut to 300. The bars on both sides prove that it's
  // neither more nor less.
  expect(readFileSync(told, 'utf8')).toContain(`|${'a'.repeat(300)}|`)
  // Only the second video was shown, as the first asked for reveal=0.
  expect(revealed).toHaveLength(1)
})

test.each([
  ['video', {}, 400, 'Empty video body'],
  ['audio-save', {}, 400, 'Empty audio body'],
  ['audio-save', { original: '1' }, 400, 'recordingId is required'],
  ['audio-save', { original: '1', recordingId: 'nobody' }, 404, 'Recording not found'],
  ['audio-save', { original: '1', recordingId: 'lost' }, 404, 'Audio file missing'],
  ['video', { recordingId: 'lost', startSeconds: '0', endSeconds: '4' }, 404, 'Audio file missing'],
])('%s with %j is refused with %i', async (path, query, status, error) => {
  const { send } = await startSaving()
  // Refused at once, with no jobId to follow.
  expect(await send(path, query as Record<string, string>)).toEqual({ status, body: { error } })
  // A refusal comes before anything is written, in the temporary folder as in Downloads.
  expect([namesIn(shareTempDir()), namesIn(downloads)]).toEqual([[], []])
})

test('without the desktop app a Mac still shows in Finder what was saved', async () => {
  const { save } = await startSaving({ inDesktopApp: false })
  const told = join(WORKBENCH_HOME, 'told')
  makeCommand(WORKBENCH_HOME, 'open', `echo "$@" > '${told}'`)
  // Put first in the PATH, so this open is found before the system's own.
  vi.stubEnv('PATH', `${WORKBENCH_HOME}${delimiter}${process.env.PATH}`)
  pretendPlatform('darwin')
  onTestFinished(() => pretendPlatform())
  await save('audio-save', { original: '1', recordingId: 'quay' })
  // Polled, because the file may be shown only after the job is reported as done.
  await expect
    .poll(() => existsSync(told) && readFileSync(told, 'utf8'))
    .toBe(`-R ${join(downloads, 'Over the quay.m4a')}\n`)
})

test('nobody knows of a job that never was', async () => {
  expect(await (await startSaving()).status('0')).toEqual({ error: 'No such video' })
})
