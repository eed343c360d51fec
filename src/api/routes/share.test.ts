/*
 * Exercises sharing from the request to the share sheet or the returned file, and the lending of
 * raw frames to the window. startSharing builds a small library around a real sound made by ffmpeg
 * and returns a function that posts to the share path. Many tests end with staged, which lists the
 * temporary share folder, to prove that nothing was left there. The exception is a sheet that
 * succeeded: its file must remain.
 */
import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openServerIndex, recordingOf, startTestServer } from '../../../test/apiServer.ts'
import { stopClock } from '../../../test/stoppedClock.ts'
import { probeFileFacts } from '../../audio/fileFacts.ts'
import { wavChunk } from '../../audio/pcmWav.ts'
import { runFfmpeg } from '../../audio/runFfmpeg.ts'
import { updateUserTitle } from '../../database/titleSuggestions.ts'
import { WORKBENCH_HOME } from '../../filesystem/paths.ts'
import { shareTempDir } from '../../share/shareTempDir.ts'
import type { ApiHostHooks } from '../hostHooks.ts'

/**
 * The folder may not have been made yet, which counts as empty.
 */
const staged = () => (existsSync(shareTempDir()) ? readdirSync(shareTempDir()) : [])

/** A library of an 8-second recording with a title, one without, and one whose file is gone. */
async function startSharing(hooks: ApiHostHooks = {}) {
  stopClock()
  mkdirSync(WORKBENCH_HOME, { recursive: true })
  const resolvedBackupPath = join(WORKBENCH_HOME, 'take.m4a')
  await runFfmpeg(['-y', '-f', 'lavfi', '-i', 'sine=d=8', resolvedBackupPath])
  const facts = { durationSeconds: 8, resolvedBackupPath }
  // quay and bare use the same file and differ only in the title given below. lost gets no path,
  // so it is found but has no audio.
  const recordings = [recordingOf('quay', facts), recordingOf('bare', facts), recordingOf('lost')]
  const { ask } = await startTestServer({ recordings, ...hooks })
  updateUserTitle(openServerIndex(), 'quay', 'Över the quay 🎸')
  return (query: Record<string, string>, body?: string) =>
    ask(`/api/share?${new URLSearchParams(query)}`, { method: 'POST', ...(body && { body }) })
}

/**
 * From second 2 to second 5, so a cut should last about 3 seconds. The values are text because
 * they travel in the query.
 */
const PART = { startSeconds: '2', endSeconds: '5' }

test('the share sheet gets the part that was asked for, with its title, and can read it for as long as it likes', async () => {
  const shown: { seconds: number | null; text: string | undefined }[] = []
  const share = await startSharing({
    // Measures the file while the sheet has it. The body 'sound' isn't audio, so its length comes
    // out as null.
    shareHandler: async (path, text) => {
      shown.push({ seconds: (await probeFileFacts(path ?? '')).durationSeconds, text })
    },
  })
  const reply = await share({ recordingId: 'quay', filename: 'Quay.m4a', ...PART })
  const answer = (await reply.json()) as { path: string }
  expect([reply.status, answer]).toEqual([
    200,
    { ok: true, path: expect.any(String), filename: 'Quay (part).m4a', compressed: false },
  ])
  // Checked after the reply, since the receiving app may read the file long after the request has
  // ended.
  expect(existsSync(answer.path)).toBe(true)
  await share({ recordingId: 'bare', ...PART })
  // A recording the library doesn't know can still be shared when its sound is sent along, but
  // then no text goes with it.
  await share({ recordingId: 'nobody' }, 'sound')
  const from = 'shared from https://pellucrane.example'
  expect(shown).toEqual([
    { seconds: expect.closeTo(3, 1), text: `Över the quay 🎸 (part)\n${from}` },
    { seconds: expect.closeTo(3, 1), text: from },
    { seconds: null, text: undefined },
  ])
})

test('a share sheet that fails is told, and nothing of the sound stays', async () => {
  const share = await startSharing({
    shareHandler: async () => {
      throw new Error('No window available to present the share sheet')
    },
  })
  const reply = await share({}, 'sound')
  expect([reply.status, await reply.json()]).toEqual([
    500,
    { error: 'No window available to present the share sheet' },
  ])
  expect(staged()).toEqual([])
})

test('the window is lent the very frames that it asks for, and never all by mistake', async () => {
  mkdirSync(WORKBENCH_HOME, { recursive: true })
  const resolvedBackupPath = join(WORKBENCH_HOME, 'take.wav')
  await runFfmpeg(['-y', '-f', 'lavfi', '-i', 'sine=d=2:r=48000', resolvedBackupPath])
  const { ask } = await startTestServer({ recordings: [recordingOf('quay', { resolvedBackupPath })] })
  // Gives the status and the number of frames, counting 4 bytes to a frame. An error reply has no
  // data chunk, so its count is undefined.
  const framesOf = async (query: string) => {
    const reply = await ask(`/api/recordings/quay/frames?${query}`)
    const bytes = wavChunk(Buffer.from(await reply.arrayBuffer()), 'data')?.length
    return [reply.status, bytes && bytes / 4]
  }
  // The end is exclusive: 60001 - 50000 = 10001 frames, out of the 96000 in two seconds at 48000
  // Hz.
  expect(await framesOf('first=50000&end=60001')).toEqual([200, 10_001])
  // No bounds, a missing end, an empty range, a negative start and an endless end. Each must be a
  // 400, not a reply with the whole recording.
  for (const query of ['', 'first=0', 'first=9&end=9', 'first=-1&end=9', 'first=0&end=Infinity']) {
    expect(await framesOf(query), query).toEqual([400, undefined])
  }
  expect(staged()).toEqual([])
})

test('what a trim leaves goes by the name of the whole', async () => {
  const texts: (string | undefined)[] = []
  const share = await startSharing({ shareHandler: async (_path, text) => void texts.push(text) })
  // The same range as a shared part, but trim=1 keeps ' (part)' out of both the file name and the
  // text.
  const reply = await share({ recordingId: 'quay', filename: 'Quay.m4a', ...PART, trim: '1' })
  expect(await reply.json()).toMatchObject({ filename: 'Quay.m4a' })
  expect(texts).toEqual([expect.not.stringContaining('(part)')])
})

// A colon becomes a dash. Characters outside ASCII become '_' in the plain filename, and filename*
// then carries the true name in UTF-8, where the apostrophe and brackets are percent-encoded too.
// A name without an extension gets .bin and the general type.
test.each([
  ['Quay: 1.m4a', 'audio/mp4', 'attachment; filename="Quay- 1.m4a"'],
  ['Över.mp3', 'audio/mpeg', `attachment; filename="_ver.mp3"; filename*=UTF-8''%C3%96ver.mp3`],
  [
    "海's (1).m4a",
    'audio/mp4',
    `attachment; filename="_'s (1).m4a"; filename*=UTF-8''%E6%B5%B7%27s%20%281%29.m4a`,
  ],
  ['Quay', 'application/octet-stream', 'attachment; filename="Quay.bin"'],
])('without a share sheet %s comes back as a file', async (filename, type, disposition) => {
  const share = await startSharing()
  // The body is read to its end first, so the folder is inspected only after the whole file has
  // been delivered.
  const { headers, ...reply } = await share({ filename }, 'sound').then(async (answer) => ({
    headers: answer.headers,
    status: answer.status,
    text: await answer.text(),
  }))
  expect(reply).toEqual({ status: 200, text: 'sound' })
  expect([headers.get('Content-Type'), headers.get('Content-Disposition')]).toEqual([type, disposition])
  expect(staged()).toEqual([])
})

// The rows go from a bare request to a missing file. 'qu' is only the beginning of an id and must
// not match quay, while lost is found and fails for want of its audio.
test.each([
  [{}, 400, 'Empty share body'],
  [{ startSeconds: '2' }, 400, 'startSeconds and endSeconds must be given together'],
  [PART, 400, 'recordingId is required to share part of a take'],
  [{ recordingId: 'qu', ...PART }, 404, 'Recording not found'],
  [{ recordingId: 'lost', ...PART }, 404, 'Audio file missing'],
])('%j is refused with %i', async (query, status, error) => {
  const reply = await (await startSharing())(query)
  expect([reply.status, await reply.json()]).toEqual([status, { error }])
  expect(staged()).toEqual([])
})
