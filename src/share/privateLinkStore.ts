import { join } from 'node:path'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { isRecord } from '../shared/isRecord.ts'
import { type CreatedPrivateLink, isPrivateShareLifetime } from '../shared/privateShare.ts'
import type { TrimWindow } from '../shared/trimWindow.ts'

/**
 * The links that this Mac made, by recording. Nobody else knows which recording a link belongs to, and nobody else has
 * their keys.
 */
export const PRIVATE_LINKS_PATH = join(WORKBENCH_HOME, 'private-links.json')

export interface PrivateLinkEntry extends CreatedPrivateLink {
  recordingId: string
  /** By this Mac's clock. */
  createdAt: string
  /** As it was asked for; absent for a whole recording. */
  range?: TrimWindow
}

const isText = (value: unknown): value is string => typeof value === 'string'

function parseRange(value: unknown): TrimWindow | null {
  const { startSeconds, endSeconds }: Record<string, unknown> = isRecord(value) ? value : {}
  return typeof startSeconds === 'number' && typeof endSeconds === 'number'
    ? { startSeconds, endSeconds }
    : null
}

function parseEntry(value: unknown): PrivateLinkEntry | null {
  const { token, link, recordingId, lifetime, createdAt, expiresAt, range }: Record<string, unknown> =
    isRecord(value) ? value : {}
  if (!isText(token) || !isText(link) || !isText(recordingId) || !isText(createdAt)) return null
  if (!isPrivateShareLifetime(lifetime)) return null
  const part = parseRange(range)
  return {
    ...{ token, link, recordingId, lifetime, createdAt },
    expiresAt: isText(expiresAt) ? expiresAt : null,
    ...(part && { range: part }),
  }
}

/** In the order in which they were made. */
export function readPrivateLinks(): PrivateLinkEntry[] {
  const file = readJsonFile(PRIVATE_LINKS_PATH)
  const links: unknown[] = isRecord(file) && Array.isArray(file.links) ? file.links : []
  return links.map(parseEntry).filter((entry) => entry !== null)
}

const writePrivateLinks = (links: readonly PrivateLinkEntry[]) =>
  replaceJsonFile(PRIVATE_LINKS_PATH, { links })

export const addPrivateLink = (entry: PrivateLinkEntry) =>
  writePrivateLinks([...readPrivateLinks().filter(({ token }) => token !== entry.token), entry])

export function removePrivateLinks(tokens: readonly string[]) {
  const links = readPrivateLinks()
  const left = links.filter(({ token }) => !tokens.includes(token))
  if (left.length < links.length) writePrivateLinks(left)
}

/** The newest first. */
export const privateLinksFor = (recordingId: string) =>
  readPrivateLinks()
    .filter((entry) => entry.recordingId === recordingId)
    .sort((a, b) => Number(b.createdAt > a.createdAt) - Number(b.createdAt < a.createdAt))

export const privateLinkExpiredLocally = ({ expiresAt }: PrivateLinkEntry, now = Date.now()) =>
  expiresAt !== null && Date.parse(expiresAt) <= now
