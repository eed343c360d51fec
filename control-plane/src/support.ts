import { randomUUID } from 'node:crypto'
import { cutText } from '../../src/shared/cutText.ts'
import { errorMessage } from '../../src/shared/errorMessage.ts'
import { isRecord } from '../../src/shared/isRecord.ts'
import { type SupportMessage, validateSupportInput } from '../../src/shared/supportMessage.ts'
import type { DeviceCaller } from './devices.ts'
import { timedKeyName } from './objectKeys.ts'
import type { Reply } from './route.ts'

export const SUPPORT_PREFIX = 'support/'
export const SUPPORT_RATE_LIMIT_PER_HOUR = 5
export const HOUR_MS = 60 * 60 * 1000

export const RESEND_URL = 'https://api.resend.com/emails'
/** The service's shared sender, which needs no domain of our own to write to the account's owner. */
export const SUPPORT_EMAIL_FROM = 'Pellucrane <onboarding@resend.dev>'
/** The message is stored by then, and its sender waits for the answer. */
const EMAIL_PATIENCE_MS = 20_000

const FACT_CHARS = 40
const SUBJECT_CHARS = 60
const REFUSAL_CHARS = 200

export interface SupportRecord extends SupportMessage {
  device: string
  receivedAt: string
}

export interface SupportEmailConfig {
  apiKey: string
  /** Where the messages go. */
  to: string
  fetchFn?: typeof fetch
}

/** Who asks, as the test of the request's signature found. */
export type SupportCaller = DeviceCaller

export interface SupportRequestDeps {
  limiter: SupportRateLimiter
  /** Counts the message for the address that it came from, and tells whether it's one too many. */
  isAddressLimited?: (now: number) => boolean
  store: (objectKey: string, record: SupportRecord) => Promise<void>
  /** Missing where no messages are mailed. */
  email?: SupportEmailConfig | undefined
  log: (event: string, fields: Record<string, unknown>) => void
  now?: () => Date
  randomId?: () => string
}

/** Lets each device send `limit` messages within any `windowMs`. */
export class SupportRateLimiter {
  private readonly limit: number
  private readonly windowMs: number
  /** The times of each device's messages; the device that was silent for longest comes first. */
  private readonly sent = new Map<string, number[]>()

  constructor(limit = SUPPORT_RATE_LIMIT_PER_HOUR, windowMs = HOUR_MS) {
    this.limit = limit
    this.windowMs = windowMs
  }

  /** How many devices it keeps in mind. */
  get devices() {
    return this.sent.size
  }

  private recent(device: string, now: number) {
    return this.sent.get(device)?.filter((time) => time > now - this.windowMs) ?? []
  }

  /** Whether the next message is one too many. */
  isFull(device: string, now: number) {
    return this.recent(device, now).length >= this.limit
  }

  /** Tests and counts at once: two messages on their way together can't both take the last place. */
  limited(device: string, now = Date.now()) {
    for (const silent of this.sent.keys()) {
      if (this.recent(silent, now).length > 0) break
      this.sent.delete(silent)
    }
    if (this.isFull(device, now)) return true
    const times = [...this.recent(device, now), now]
    this.sent.delete(device)
    this.sent.set(device, times)
    return false
  }
}

type SupportCheck = { ok: true; value: SupportMessage } | { ok: false; error: string }

const fact = (value: unknown) => (typeof value === 'string' && cutText(value.trim(), FACT_CHARS)) || null

export function validateSupportBody(body: unknown): SupportCheck {
  const input = validateSupportInput(body)
  if (!input.ok) return input
  const { appVersion, commit, macosVersion } = isRecord(body) ? body : {}
  return {
    ok: true,
    value: {
      ...input.value,
      appVersion: fact(appVersion),
      commit: fact(commit),
      macosVersion: fact(macosVersion),
    },
  }
}

export const supportObjectKey = (now: Date, id?: string) => `${SUPPORT_PREFIX}${timedKeyName(now, id)}.json`

export const supportEmailSubject = (message: string) =>
  `Pellucrane support: ${cutText(message.replace(/\s+/g, ' ').trim(), SUBJECT_CHARS)}`

export function supportEmailPayload(record: SupportRecord, to: string, objectKey: string) {
  const { message, replyEmail, appVersion, commit, macosVersion, device } = record
  const lines = [
    message,
    '',
    '---',
    `Reply to: ${replyEmail ?? '(no email given)'}`,
    `App: ${appVersion ?? 'unknown'} (${commit ?? 'unknown commit'})`,
    `macOS: ${macosVersion ?? 'unknown'}`,
    `Device: ${device}`,
    `Stored: ${objectKey}`,
  ]
  return {
    from: SUPPORT_EMAIL_FROM,
    to: [to],
    subject: supportEmailSubject(message),
    text: lines.join('\n'),
    ...(replyEmail && { reply_to: replyEmail }),
  }
}

export async function sendSupportEmail(
  { apiKey, fetchFn = fetch }: SupportEmailConfig,
  payload: ReturnType<typeof supportEmailPayload>,
) {
  const answer = await fetchFn(RESEND_URL, {
    method: 'POST',
    headers: { Authorization: `Bearer ${apiKey}`, 'Content-Type': 'application/json' },
    body: JSON.stringify(payload),
    signal: AbortSignal.timeout(EMAIL_PATIENCE_MS),
  })
  if (answer.ok) return
  const detail = await answer.text().catch(() => '')
  throw new Error(`Resend answered ${answer.status}: ${detail.slice(0, REFUSAL_CHARS)}`)
}

/** Null unless both are set: without them the messages are only stored. */
export function readSupportEmailConfig(env: NodeJS.ProcessEnv = process.env): SupportEmailConfig | null {
  const apiKey = env.RESEND_API_KEY?.trim()
  const to = env.SUPPORT_EMAIL_TO?.trim()
  return apiKey && to ? { apiKey, to } : null
}

/** Stores the message before anything else is done with it: it's received even when no e-mail can tell of it. */
export async function handleSupportRequest(
  caller: SupportCaller,
  body: unknown,
  {
    limiter,
    isAddressLimited = () => false,
    store,
    email,
    log,
    now = () => new Date(),
    randomId = randomUUID,
  }: SupportRequestDeps,
): Promise<Reply> {
  if (!caller.ok) return { status: caller.status, body: { error: caller.error } }
  const check = validateSupportBody(body)
  if (!check.ok) return { status: 400, body: { error: check.error } }
  const time = now()
  const at = time.getTime()
  // One that's refused for its address takes none of the device's places.
  if (limiter.isFull(caller.device, at) || isAddressLimited(at) || limiter.limited(caller.device, at)) {
    return { status: 429, body: { error: 'Too many messages; try again in an hour.' } }
  }

  const record = { ...check.value, device: caller.device, receivedAt: time.toISOString() }
  const objectKey = supportObjectKey(time, randomId())
  await store(objectKey, record)

  let emailed = false
  if (email) {
    try {
      await sendSupportEmail(email, supportEmailPayload(record, email.to, objectKey))
      emailed = true
    } catch (error) {
      log('support.email_failed', { objectKey, error: errorMessage(error) })
    }
  }
  log('support.received', { objectKey, emailed })
  return { status: 200, body: { ok: true } }
}
