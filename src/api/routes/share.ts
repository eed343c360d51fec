/*
 * Turns recordings into sound files that leave the app. One route prepares the file for a share
 * request and hands its path to the server's share handler, or sends the bytes back as the reply
 * where no handler is set; the other cuts a range of frames into a WAV and returns it. Both work
 * in temporary folders under shareTempDir(), and whoever reads the file last decides when its
 * folder may go.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { cutFrames } from '../../audio/cutFrames.ts'
import { logger } from '../../diagnostics/logger.ts'
import { discardFolder, makeTempFolder, withTempFolder } from '../../filesystem/tempFolder.ts'
import { shareTempDir } from '../../share/shareTempDir.ts'
import { ADDRESSES } from '../../shared/buildSettings.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import { SHARE_SAMPLE_RATE } from '../../shared/shareBody.ts'
import { answerFailures } from '../answerFailures.ts'
import { forWholeRecording, withAudio } from '../forRecording.ts'
import { prepareShareAudio } from '../prepareShareAudio.ts'
import { readShareRequest } from '../readShareRequest.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import { sendShareFile } from '../sendShareFile.ts'
import type { ServerState } from '../serverState.ts'
import { titleToShare } from '../titleToShare.ts'

/** The words that go with a recording; none when they can't be told, since the sound matters more. */
async function captionFor(server: ServerState, recordingId: string, isPart: boolean) {
  try {
    // An empty id, or one the library doesn't find, gives no caption at all rather than a lone
    // line about the web site.
    if (!recordingId || !(await server.library.findWhole(recordingId))) return undefined
    const title = await titleToShare(server, recordingId, isPart)
    // A missing or blank title is dropped by the filter, which leaves the web site line alone.
    return [title?.trim(), `shared from ${ADDRESSES.webSite}`].filter(Boolean).join('\n')
  } catch (error) {
    logger.warn('share.no_caption', { message: errorMessage(error) })
    return undefined
  }
}

async function share(call: ApiCall) {
  const { server, response } = call
  const asked = await readShareRequest(call, 'share')
  if (!asked) return
  const folder = makeTempFolder(`${Date.now()}-`, shareTempDir())
  // Turned true only once the share handler has resolved, so that a refusal, an error or a direct
  // reply still discards the folder.
  let isBeingRead = false
  try {
    const audio = await prepareShareAudio(server.library, folder, asked)
    if (!audio.ok) return sendError(response, audio.status, audio.error)
    const { path, filename, compressed } = audio
    const { shareHandler } = server.hooks
    // The bytes are in memory before the reply begins, because the finally block doesn't wait for
    // the sending.
    if (!shareHandler) return sendShareFile(response, await readFile(path), filename)
    try {
      await shareHandler(path, await captionFor(server, asked.recordingId, audio.ranged))
    } catch (error) {
      return sendError(response, 500, errorMessage(error) || 'Share handler failed')
    }
    isBeingRead = true
    sendJson(response, 200, { ok: true, path, filename, compressed })
  } finally {
    // What the share sheet got is read long after this, so it stays until the app quits.
    if (!isBeingRead) discardFolder(folder)
  }
}

/** Lends the window a part of a recording to put its effects on: no more than will leave the app. */
const sendFrames = withAudio(async ({ response, url: { searchParams: query } }, _recording, audioPath) => {
  // Digits only: "480" gives 480, while a missing value, "-1" or "1.5" gives NaN.
  const frameIn = (name: string) => Number(/^\d+$/.exec(query.get(name) ?? '') ?? Number.NaN)
  const first = frameIn('first')
  const end = frameIn('end')
  // Comparing with NaN is false, so the negation catches malformed numbers, too; 5 to 5 is refused
  // as empty.
  if (!(first < end)) return sendError(response, 400, 'first and end must be frames, one after the other')
  const name = 'frames.wav'
  const cut = async (folder: string) => {
    const outputPath = join(folder, name)
    await cutFrames({ audioPath, outputPath, sampleRate: SHARE_SAMPLE_RATE, first, end })
    // Read inside the callback, so that nothing depends on the folder once withTempFolder has
    // ended.
    return readFile(outputPath)
  }
  sendShareFile(response, await withTempFolder(`${Date.now()}-`, cut, shareTempDir()), name)
})

export const shareRoutes: Route[] = [
  {
    method: 'GET',
    path: '/api/recordings/:id/frames',
    handle: answerFailures(500, forWholeRecording(sendFrames)),
  },
  { method: 'POST', path: '/api/share', handle: answerFailures(500, share) },
]
