/** How long a private link opens its recording, in the order in which they're offered. */
export const PRIVATE_SHARE_LIFETIMES = ['once', '24h', 'unlimited'] as const
export type PrivateShareLifetime = (typeof PRIVATE_SHARE_LIFETIMES)[number]

export const isPrivateShareLifetime = (value: unknown): value is PrivateShareLifetime =>
  PRIVATE_SHARE_LIFETIMES.some((lifetime) => lifetime === value)

/** The largest encrypted recording that can be shared, about two hours of AAC. */
export const PRIVATE_SHARE_MAX_BYTES = 50 * 2 ** 20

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
