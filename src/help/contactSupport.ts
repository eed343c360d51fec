/*
 * Posts a user's support message to the control plane and turns each outcome, thrown errors
 * included, into a reply.
 */
import { appVersion, readBuildInfo } from '../app/buildInfo.ts'
import { logger } from '../diagnostics/logger.ts'
import { getMacosVersion } from '../runtime/macosVersion.ts'
import { askControlPlane } from '../share/askControlPlane.ts'
import { UnreachableError } from '../share/fetchJson.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { SupportInput, SupportMessage, SupportReply } from '../shared/supportMessage.ts'

const TOO_MANY_REQUESTS = 429

/** Sends what the user wrote, with the versions it's about. Never fails: the page keeps the words and says what to do. */
export async function sendSupportMessage(input: SupportInput): Promise<SupportReply> {
  try {
    // Built inside the try, so a version lookup that throws also ends as a reply and not as an
    // exception.
    const message: SupportMessage = {
      ...input,
      appVersion: appVersion(),
      commit: readBuildInfo().commit,
      macosVersion: await getMacosVersion(),
    }
    const { ok, status } = await askControlPlane('POST', '/v1/support', message)
    if (ok) return { ok }
    logger.warn('support.refused', { status })
    // Only 429 is told apart, so a 500, for example, gives 'refused'.
    return { ok, reason: status === TOO_MANY_REQUESTS ? 'rate_limited' : 'refused' }
  } catch (error) {
    logger.warn('support.not_sent', { message: errorMessage(error) })
    // 'offline' is kept for an unreachable server; other errors count as 'refused'.
    return { ok: false, reason: error instanceof UnreachableError ? 'offline' : 'refused' }
  }
}
