import type { TrimWindow } from './trimWindow.ts'

/** How long a private link opens its recording, in the order in which they're offered. */
export const PRIVATE_SHARE_LIFETIMES = ['once', '24h', 'unlimited'] as const
export type PrivateShareLifetime = (typeof PRIVATE_SHARE_LIFETIMES)[number]

export const isPrivateShareLifetime = (value: unknown): value is PrivateShareLifetime =>
  PRIVATE_SHARE_LIFETIMES.some((lifetime) => lifetime === value)

export const LIFETIME_ERROR = 'lifetime must be "once", "24h" or "unlimited"'

/** The largest encrypted recording that can be shared, about two hours of AAC. */
export const PRIVATE_SHARE_MAX_BYTES = 50 * 2 ** 20
export const SHARE_TOO_LONG = 'This take is too long for a private link (50 MB limit).'

/** What the control plane calls a share. */
export const TOKEN_PATTERN = /^[\w-]{22}$/

/** One time that somebody listened. */
export interface Listen {
  at: string
  ip: string
}

/** What the maker of a link is told about it. */
export interface PrivateLinkStats {
  lifetime: PrivateShareLifetime
  createdAt: string
  expiresAt: string | null
  open: boolean
  listens: number
  log: Listen[]
}

export interface CreatedPrivateLink {
  /** What is sent to the listener. The key stands after its "#", which browsers send to nobody. */
  link: string
  token: string
  lifetime: PrivateShareLifetime
  /** Null only for a link without an end. */
  expiresAt: string | null
}

/** One of a recording's links, as the window lists them. */
export interface PrivateLinkView extends CreatedPrivateLink {
  createdAt: string
  /** The part that was shared, unless it was the whole recording. */
  range?: TrimWindow
  /** Unknown while the control plane doesn't answer. */
  status: 'open' | 'unknown'
  /** Null when they aren't known. */
  listens: number | null
  /** The oldest first. */
  log: readonly Listen[]
  /** Why its listens aren't known. */
  error?: string
}
