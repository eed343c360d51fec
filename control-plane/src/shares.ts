import { randomBytes } from 'node:crypto'
import {
  isPrivateShareLifetime,
  LIFETIME_ERROR,
  PRIVATE_SHARE_LIFETIMES,
  PRIVATE_SHARE_MAX_BYTES,
  type PrivateLinkStats,
  type PrivateShareLifetime,
  SHARE_TOO_LONG,
  TOKEN_PATTERN,
} from '../../src/shared/privateShare.ts'
import { Refusal } from './refusal.ts'

/** All that's kept of a share beside the encrypted sound. */
export interface ShareRecord extends Omit<PrivateLinkStats, 'open'> {
  /** The key id of the device that made it. */
  owner: string
  /** Encrypted, like the sound, with a key that never comes here. */
  header: string
}

const DAY_MS = 24 * 60 * 60_000

/**
 * A token begins with the letter of its lifetime. So a share is found in a folder that the store can clear by a rule of
 * its own, and most of what isn't a token never reaches the store.
 */
const LIFETIMES: Record<PrivateShareLifetime, { letter: string; days: number | null }> = {
  once: { letter: 'o', days: 30 },
  '24h': { letter: 'd', days: 1 },
  unlimited: { letter: 'u', days: null },
}

export const newToken = (lifetime: PrivateShareLifetime) =>
  LIFETIMES[lifetime].letter + randomBytes(16).toString('base64url').slice(1)

/** Where the share's record and its sound lie. */
export function shareObjectKeys(token: string) {
  const lifetime = PRIVATE_SHARE_LIFETIMES.find((each) => token.startsWith(LIFETIMES[each].letter))
  if (!lifetime || !TOKEN_PATTERN.test(token)) throw new Refusal(404, 'There is no such link')
  return { record: `shares/${lifetime}/${token}/share.json`, sound: `shares/${lifetime}/${token}/sound` }
}

/** More than the encrypted title, sender and web address can come to. */
const MAX_HEADER_CHARS = 8192

/** A share as its maker asks for it, and how many bytes the sound will have. */
export function readNewShare(fields: Record<string, unknown>, owner: string, now: Date) {
  const { lifetime, sizeBytes, header } = fields
  if (!isPrivateShareLifetime(lifetime)) throw new Refusal(400, LIFETIME_ERROR)
  if (typeof sizeBytes !== 'number' || !Number.isInteger(sizeBytes) || sizeBytes < 1) {
    throw new Refusal(400, 'sizeBytes must be a whole number above 0')
  }
  if (sizeBytes > PRIVATE_SHARE_MAX_BYTES) throw new Refusal(413, SHARE_TOO_LONG)
  if (typeof header !== 'string' || !/^[\w-]+$/.test(header) || header.length > MAX_HEADER_CHARS) {
    throw new Refusal(400, 'header must be base64url text')
  }
  const { days } = LIFETIMES[lifetime]
  const share: ShareRecord = {
    owner,
    header,
    lifetime,
    createdAt: now.toISOString(),
    expiresAt: days === null ? null : new Date(now.getTime() + days * DAY_MS).toISOString(),
    listens: 0,
    log: [],
  }
  return { share, sizeBytes }
}

export const isOpen = ({ lifetime, expiresAt, listens }: ShareRecord, now: Date) =>
  (expiresAt === null || now.toISOString() < expiresAt) && (lifetime !== 'once' || listens === 0)

export function statsOf(share: ShareRecord, now: Date): PrivateLinkStats {
  const { lifetime, createdAt, expiresAt, listens, log } = share
  return { lifetime, createdAt, expiresAt, open: isOpen(share, now), listens, log }
}

/** So that a link that's asked for without end doesn't grow without end. The count goes on. */
const LOGGED_LISTENS = 1000

export const withListen = (share: ShareRecord, ip: string, now: Date): ShareRecord => ({
  ...share,
  listens: share.listens + 1,
  log: [...share.log, { at: now.toISOString(), ip }].slice(-LOGGED_LISTENS),
})
