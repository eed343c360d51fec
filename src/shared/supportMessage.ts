import { isRecord } from './isRecord.ts'
import { looksLikeEmail } from './profile.ts'

export const SUPPORT_MESSAGE_MAX_CHARS = 5000
const EMAIL_MAX_CHARS = 254

/** What a user writes to the makers of the app. */
export interface SupportInput {
  message: string
  replyEmail: string | null
}

/** What the app posts: the user's words, and which app they are about. */
export interface SupportMessage extends SupportInput {
  appVersion: string | null
  commit: string | null
  macosVersion: string | null
}

/** What came of it. The page has words for each reason. */
export type SupportReply = { ok: true } | { ok: false; reason: 'rate_limited' | 'offline' | 'refused' }

type SupportCheck = { ok: true; value: SupportInput } | { ok: false; error: string }

const refuse = (error: string): SupportCheck => ({ ok: false, error })

/** Both the app and the control plane check by this, so that what the app lets pass is never refused there. */
export function validateSupportInput(body: unknown): SupportCheck {
  const fields = isRecord(body) ? body : {}
  const message = typeof fields.message === 'string' ? fields.message.trim() : ''
  if (!message) return refuse('message is required')
  if (message.length > SUPPORT_MESSAGE_MAX_CHARS) {
    return refuse(`message is longer than ${SUPPORT_MESSAGE_MAX_CHARS} characters`)
  }
  const address = fields.replyEmail ?? ''
  if (typeof address !== 'string') return refuse('replyEmail must be a string')
  const replyEmail = address.trim()
  // The length first: the form of a very long text takes long to test.
  if (replyEmail && (replyEmail.length > EMAIL_MAX_CHARS || !looksLikeEmail(replyEmail))) {
    return refuse('replyEmail is not a valid email address')
  }
  return { ok: true, value: { message, replyEmail: replyEmail || null } }
}
