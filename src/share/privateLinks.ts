import { isProductionMode } from '../app/productionMode.ts'
import { controlPlaneBaseUrl } from '../settings/env.ts'
import { readSettings } from '../settings/settings.ts'
import { senderNameFromProfile, senderWebsiteFromProfile } from '../settings/userProfile.ts'
import { ADDRESSES } from '../shared/buildSettings.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { isRecord } from '../shared/isRecord.ts'
import {
  type CreatedPrivateLink,
  isPrivateShareLifetime,
  type Listen,
  PRIVATE_SHARE_MAX_BYTES,
  type PrivateLinkStats,
  type PrivateShareLifetime,
  SHARE_TOO_LONG,
} from '../shared/privateShare.ts'
import { askControlPlane } from './askControlPlane.ts'
import { refusalOf } from './fetchJson.ts'
import {
  encryptForShare,
  encryptShareHeader,
  generateShareKey,
  privateShareLink,
  type ShareHeader,
} from './shareCrypto.ts'
import { upload } from './upload.ts'

/** A control plane of one's own serves its links itself. */
export const shareLinkBaseUrl = () =>
  isProductionMode() && !process.env.PELLUCRANE_API_BASE ? ADDRESSES.privateLinks : controlPlaneBaseUrl()

function senderOfShare() {
  const profile = readSettings().profile ?? null
  const senderName = senderNameFromProfile(profile)
  return senderName ? { senderName, senderUrl: senderWebsiteFromProfile(profile) } : {}
}

interface NewPrivateLink {
  audio: Uint8Array
  header: Omit<ShareHeader, 'senderName' | 'senderUrl'>
  lifetime: PrivateShareLifetime
}

/** Everything is encrypted before it leaves this Mac, and the key goes only into the link. */
export async function createPrivateShareLink(share: NewPrivateLink): Promise<CreatedPrivateLink> {
  const { audio, header, lifetime } = share
  const key = generateShareKey()
  const encrypted = encryptForShare(key, audio, 'audio')
  if (encrypted.length > PRIVATE_SHARE_MAX_BYTES) throw new Error(SHARE_TOO_LONG)
  const answer = await askControlPlane('POST', '/v1/share', {
    sizeBytes: encrypted.length,
    lifetime,
    header: encryptShareHeader(key, { ...header, ...senderOfShare() }),
  })
  const { token, uploadUrl } = answer.fields
  const expiresAt = typeof answer.fields.expiresAt === 'string' ? answer.fields.expiresAt : null
  const hasEnd = expiresAt !== null || lifetime === 'unlimited'
  if (!answer.ok || typeof token !== 'string' || typeof uploadUrl !== 'string' || !hasEnd) {
    throw new Error(refusalOf(answer, "Couldn't create the private link"))
  }
  const status = await upload(uploadUrl, encrypted)
  if (status < 200 || status > 299) throw new Error(`Couldn't upload the take (${status}).`)
  return { link: privateShareLink(shareLinkBaseUrl(), token, key), token, lifetime, expiresAt }
}

const isListen = (entry: unknown): entry is Listen =>
  isRecord(entry) && typeof entry.at === 'string' && typeof entry.ip === 'string'

function parseStats(fields: Record<string, unknown>): PrivateLinkStats | null {
  const { lifetime, createdAt, expiresAt, open, listens, log } = fields
  if (!isPrivateShareLifetime(lifetime) || typeof createdAt !== 'string' || typeof listens !== 'number') {
    return null
  }
  return {
    lifetime,
    createdAt,
    expiresAt: typeof expiresAt === 'string' ? expiresAt : null,
    open: open !== false,
    listens,
    log: Array.isArray(log) ? log.filter(isListen).map(({ at, ip }) => ({ at, ip })) : [],
  }
}

type PrivateLinkStatsAnswer =
  { kind: 'ok'; stats: PrivateLinkStats } | { kind: 'gone' } | { kind: 'error'; message: string }

const pathOf = (token: string) => `/v1/share/${encodeURIComponent(token)}`

/** Who listened, and whether the link still opens. Never fails. */
export async function fetchPrivateLinkStats(token: string): Promise<PrivateLinkStatsAnswer> {
  const what = "Couldn't read the link's listens"
  try {
    const answer = await askControlPlane('GET', `${pathOf(token)}/stats`)
    if (answer.status === 404) return { kind: 'gone' }
    const stats = answer.ok ? parseStats(answer.fields) : null
    return stats ? { kind: 'ok', stats } : { kind: 'error', message: refusalOf(answer, what) }
  } catch (error) {
    return { kind: 'error', message: errorMessage(error) || `${what}.` }
  }
}

/** Turns a link off for good. One that is gone already is off. Never fails. */
export async function revokePrivateLink(token: string): Promise<{ ok: true } | { ok: false; error: string }> {
  const what = "Couldn't revoke the link"
  try {
    const answer = await askControlPlane('POST', `${pathOf(token)}/revoke`, {})
    return answer.ok || answer.status === 404 ? { ok: true } : { ok: false, error: refusalOf(answer, what) }
  } catch (error) {
    return { ok: false, error: errorMessage(error) || `${what}.` }
  }
}
