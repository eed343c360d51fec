import { readFile } from 'node:fs/promises'
import { logger } from '../../diagnostics/logger.ts'
import { discardFolder, makeTempFolder } from '../../filesystem/tempFolder.ts'
import { shareTempDir } from '../../share/shareTempDir.ts'
import { WEB_SITE } from '../../shared/buildSettings.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import { answerFailures } from '../answerFailures.ts'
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
    if (!recordingId || !(await server.library.findWhole(recordingId))) return undefined
    const title = await titleToShare(server, recordingId, isPart)
    return [title?.trim(), `shared from ${WEB_SITE}`].filter(Boolean).join('\n')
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
  let isBeingRead = false
  try {
    const audio = await prepareShareAudio(server.library, folder, asked)
    if (!audio.ok) return sendError(response, audio.status, audio.error)
    const { path, filename, compressed } = audio
    const { shareHandler } = server.hooks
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

export const shareRoutes: Route[] = [
  { method: 'POST', path: '/api/share', handle: answerFailures(500, share) },
]
