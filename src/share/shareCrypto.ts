import { createCipheriv, randomBytes } from 'node:crypto'
import { capChars } from '../shared/cutText.ts'

/** Bound into what is encrypted, so that nothing opens as what it isn't. The page of a listener has the same ones. */
export const SHARE_AAD = {
  audio: 'pellucrane-share-audio-v1',
  header: 'pellucrane-share-header-v1',
  lyrics: 'pellucrane-share-lyrics-v1',
}

/** What a listener is told of the sound. */
export interface ShareHeader {
  title: string | null
  contentType: 'audio/wav' | 'audio/mp4'
  durationSeconds: number | null
  senderName?: string | null
  senderUrl?: string | null
}

const SHARE_TITLE_MAX_CHARS = 200
const SHARE_SENDER_MAX_CHARS = 200
const SHARE_SENDER_URL_MAX_CHARS = 500

/** A key of its own for each share. It stands in the link and nowhere else. */
export const generateShareKey = () => randomBytes(32)

/** In this order: 12 random bytes, what is encrypted, 16 bytes that show whether it's whole. */
export function encryptForShare(key: Uint8Array, plaintext: Uint8Array, purpose: keyof typeof SHARE_AAD) {
  const iv = randomBytes(12)
  const cipher = createCipheriv('aes-256-gcm', key, iv).setAAD(Buffer.from(SHARE_AAD[purpose]))
  return Buffer.concat([iv, cipher.update(plaintext), cipher.final(), cipher.getAuthTag()])
}

export const encryptJson = (key: Uint8Array, value: unknown, purpose: keyof typeof SHARE_AAD) =>
  encryptForShare(key, Buffer.from(JSON.stringify(value)), purpose).toString('base64url')

export function encryptShareHeader(key: Uint8Array, header: ShareHeader) {
  const { title, contentType, durationSeconds } = header
  const senderName = capChars(header.senderName?.trim() ?? '', SHARE_SENDER_MAX_CHARS).trim()
  // Half an address would lead nowhere.
  const address = header.senderUrl?.trim() ?? ''
  const senderUrl = address.length > SHARE_SENDER_URL_MAX_CHARS ? '' : address
  const bounded = {
    title: title === null ? null : capChars(title, SHARE_TITLE_MAX_CHARS),
    ...{ contentType, durationSeconds },
    ...(senderName && { senderName }),
    ...(senderUrl && { senderUrl }),
  }
  return encryptJson(key, bounded, 'header')
}

/** Browsers keep what follows the "#" to themselves. */
export const privateShareLink = (base: string, token: string, key: Uint8Array) =>
  `${base.replace(/\/$/, '')}/l/${token}#${Buffer.from(key).toString('base64url')}`
