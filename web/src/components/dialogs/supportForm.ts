/*
 * Keeps the unsent support message outside the form, finds what is wrong with a draft, and puts a
 * failed send into words. The limit and the failure reasons come from shared modules.
 */
import { looksLikeEmail } from '#shared/profile.ts'
import { SUPPORT_MESSAGE_MAX_CHARS, type SupportReply } from '#shared/supportMessage.ts'
import { watched } from '../../lib/watched.ts'

export interface SupportDraft {
  message: string
  replyEmail: string
}

/**
 * A null address has to be settled as a string before the draft can go to supportDraftProblem.
 */
const EMPTY_DRAFT = { message: '', replyEmail: null as string | null }

/** What was typed outlives the form, until it has been sent. Without an address of its own the profile's is offered. */
export const supportDraft = watched(EMPTY_DRAFT)

export const emptySupportDraft = () => supportDraft.set(EMPTY_DRAFT)

export const SUPPORT_SENT_TEXT = 'Thank you — we’ll be in touch!'

export const EMAIL_PROBLEM = "That email doesn't look right."

/** Why the message can't go yet. */
export function supportDraftProblem({ message, replyEmail }: SupportDraft) {
  // Counted after trimming, in UTF-16 units, so many emoji count as two or more.
  const { length } = message.trim()
  if (length === 0) return 'Write a message first.'
  if (length > SUPPORT_MESSAGE_MAX_CHARS) {
    return `That's longer than ${SUPPORT_MESSAGE_MAX_CHARS.toLocaleString('en-US')} characters.`
  }
  // Reached once the message itself is fine. An empty address passes; "ada@example" gives
  // EMAIL_PROBLEM.
  return replyEmail.trim() && !looksLikeEmail(replyEmail) ? EMAIL_PROBLEM : null
}

export type SupportFailure = Extract<SupportReply, { ok: false }>['reason']

/**
 * Typed by reason, so a reason added to SupportReply doesn't compile until it has its sentence
 * here.
 */
const FAILURES: Record<SupportFailure, string> = {
  rate_limited: "You've sent a few already. Try again in an hour. What you wrote is still here.",
  offline: "That didn't go through. This Mac may be offline. What you wrote is still here.",
  refused: "That didn't go through. What you wrote is still here.",
}

export const supportFailureText = (reason: SupportFailure) => FAILURES[reason]
