/*
 * Makes, lists and revokes private links to sound. For a new link, the request is checked, the
 * sound is prepared and stripped of its tags in a temporary folder, and its length is measured
 * before createPrivateShareLink gets the bytes and the header. The finished link is noted for the
 * list, then offered to the clipboard and the share sheet, and only then sent as the reply.
 * Listing and revoking work on the links that were noted.
 */
import { readFile } from 'node:fs/promises'
import { copyWithoutTags } from '../../audio/copyWithoutTags.ts'
import { probeFileFacts } from '../../audio/fileFacts.ts'
import { logger } from '../../diagnostics/logger.ts'
import { withTempFolder } from '../../filesystem/tempFolder.ts'
import { addPrivateLink } from '../../share/privateLinkStore.ts'
import { createPrivateShareLink } from '../../share/privateLinks.ts'
import { listPrivateLinks, revokeStoredPrivateLink } from '../../share/recordingLinks.ts'
import { shareTempDir } from '../../share/shareTempDir.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import {
  type CreatedPrivateLink,
  isPrivateShareLifetime,
  LIFETIME_ERROR,
  TOKEN_PATTERN,
} from '../../shared/privateShare.ts'
import { countFunnelError, markFunnelStep } from '../../telemetry/setupFunnel.ts'
import { answerFailures } from '../answerFailures.ts'
import type { ApiHostHooks } from '../hostHooks.ts'
import { prepareShareAudio } from '../prepareShareAudio.ts'
import { readShareRequest, type ShareRequest } from '../readShareRequest.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import { titleToShare } from '../titleToShare.ts'

/** The link works whether or not this Mac can note it. */
function noteLink({ recordingId, range, isTrim }: ShareRequest, created: CreatedPrivateLink) {
  // Sound can be shared without naming a recording. Such a link works but can't be listed, because
  // the list is kept by recording.
  if (!recordingId) return
  const { link, token, lifetime, expiresAt } = created
  const createdAt = new Date().toISOString()
  // A failure to store is logged and goes no further, since the link already exists by now. The
  // range is left out for a trim, so that the entry looks like one for the whole take.
  try {
    addPrivateLink({
      token,
      link,
      recordingId,
      lifetime,
      createdAt,
      expiresAt,
      ...(range && !isTrim && { range }),
    })
  } catch (error) {
    logger.warn('share.link_not_listed', { message: errorMessage(error) })
  }
}

/** The clipboard comes first: once the share sheet is open, the window may no longer write to it. */
async function handOffPrivateLink(link: string, { copyToClipboard, shareHandler }: ApiHostHooks) {
  let copied = false
  try {
    // Without the hook nothing is copied, so copied stays false; it stays false too when the hook
    // throws, as the next line is then skipped.
    copyToClipboard?.(link)
    copied = copyToClipboard !== undefined
  } catch {
    // The window shows the link with a button that copies it.
  }
  // The null stands where a file's path would be, as there is only text to share. The reply waits
  // for this call, but a rejection is dropped: the link has been made and must still reach the
  // window.
  await shareHandler?.(null, link).catch(() => {})
  return { copied }
}

async function shareLink(call: ApiCall) {
  const { server, response, url } = call
  const lifetime = url.searchParams.get('lifetime')
  if (!isPrivateShareLifetime(lifetime)) return sendError(response, 400, LIFETIME_ERROR)
  const asked = await readShareRequest(call, 'share')
  // By now readShareRequest has answered the refusal itself, so a second reply here would be one
  // too many.
  if (!asked) return
  await withTempFolder(
    `${Date.now()}-`,
    async (folder) => {
      // A sound that can't be prepared is answered with its own status and returns normally. It
      // therefore doesn't reach the catch below and isn't counted as a failed link.
      const audio = await prepareShareAudio(server.library, folder, asked)
      if (!audio.ok) return sendError(response, audio.status, audio.error)
      // Voice Memos writes the words and the place into its files.
      const soundPath = await copyWithoutTags(audio.path, folder)
      // The recording's own length would tell of what was trimmed away.
      const { durationSeconds } = await probeFileFacts(soundPath)
      // The type is judged by the name of the prepared file: take.WAV gives audio/wav, and
      // anything else counts as audio/mp4. The title depends on whether a range was cut.
      const created = await createPrivateShareLink({
        audio: await readFile(soundPath),
        header: {
          title: await titleToShare(server, asked.recordingId, audio.ranged),
          contentType: /\.wav$/i.test(audio.path) ? 'audio/wav' : 'audio/mp4',
          durationSeconds,
        },
        lifetime,
      })
      noteLink(asked, created)
      markFunnelStep('share.first')
      sendJson(response, 200, { ...created, ...(await handOffPrivateLink(created.link, server.hooks)) })
    },
    shareTempDir(),
  ).catch((error) => {
    // Counts the failure and throws it on, so that the wrapper on the route can still answer with
    // 502.
    countFunnelError('share', 'link_failed')
    throw error
  })
}

async function sendLinks({ response, url }: ApiCall) {
  const recordingId = url.searchParams.get('recordingId')?.trim()
  if (!recordingId) return sendError(response, 400, 'recordingId is required')
  sendJson(response, 200, { links: await listPrivateLinks(recordingId) })
}

async function revokeLink({ response, url }: ApiCall) {
  const token = url.searchParams.get('token') ?? ''
  // Checks the form only. A token of the right form that was already revoked still succeeds, while
  // a control plane that can't be reached gives a 502.
  if (!TOKEN_PATTERN.test(token)) return sendError(response, 400, 'token is required')
  const result = await revokeStoredPrivateLink(token)
  if (result.ok) sendJson(response, 200, { ok: true })
  else sendError(response, 502, result.error)
}

/** Links to a recording that only their key opens: made, listed and revoked. */
export const privateLinkRoutes: Route[] = [
  { method: 'POST', path: '/api/share-link', leavesProfile: true, handle: answerFailures(502, shareLink) },
  { method: 'GET', path: '/api/private-links', handle: sendLinks },
  { method: 'POST', path: '/api/private-links/revoke', handle: revokeLink },
]
