/*
 * Turns private links and their listens into the words shown in the dialog and in the list. Dates
 * and times follow the user's locale and time zone, while the other words are fixed English.
 */
import { nearestClock } from '#shared/clock.ts'
import type { Listen, PrivateLinkView, PrivateShareLifetime } from '#shared/privateShare.ts'
import type { TrimWindow } from '#shared/trimWindow.ts'

interface LifetimeWords {
  label: string
  short: string
  explanation: string
}

/**
 * The label and explanation go into the dialog, the short form into a link's heading. Being a
 * `Record`, it won't compile if a lifetime has no words.
 */
export const LIFETIME_WORDS: Record<PrivateShareLifetime, LifetimeWords> = {
  once: {
    label: 'One listen',
    short: 'One listen',
    explanation: 'Whoever opens this can listen once.',
  },
  '24h': {
    label: 'Unlimited listens for 24 hours',
    short: '24 hours',
    explanation: 'Whoever opens this can listen for 24 hours.',
  },
  unlimited: {
    label: 'Unlimited',
    short: 'Unlimited',
    explanation: 'Whoever opens this can listen until you revoke the link.',
  },
}

/** "1:58–2:41 (43 s)" */
export const describeRangeShort = ({ startSeconds, endSeconds }: TrimWindow) =>
  `${nearestClock(startSeconds)}–${nearestClock(endSeconds)} (${Math.round(endSeconds - startSeconds)} s)`

/**
 * Null is a count that isn't known, which must not read like zero.
 */
export function listensLabel(listens: number | null) {
  if (listens === null) return 'Listens unavailable'
  if (listens === 0) return 'No listens yet'
  return listens === 1 ? '1 listen' : `${listens} listens`
}

/** "Oct 16", with the year where it's another one. Nothing for an unreadable time. */
export function linkDate(iso: string, now = new Date()) {
  const time = new Date(iso)
  if (Number.isNaN(time.getTime())) return ''
  // Both years are taken in local time, so a link made around New Year is judged by the user's
  // calendar and not by UTC.
  const isThisYear = time.getFullYear() === now.getFullYear()
  return time.toLocaleDateString([], {
    month: 'short',
    day: 'numeric',
    ...(!isThisYear && { year: 'numeric' }),
  })
}

/** "Oct 16, 9:01 AM" */
export function listenTime(iso: string) {
  const time = new Date(iso)
  // Returned as it came, so the entry in the list isn't blank.
  if (Number.isNaN(time.getTime())) return iso
  return time.toLocaleString([], { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })
}

/**
 * A link to the whole track has no range; the null is filtered out together with its separator,
 * which gives "Unlimited · made Oct 16".
 */
export const privateLinkHeading = ({ lifetime, range, createdAt }: PrivateLinkView) =>
  [
    LIFETIME_WORDS[lifetime].short,
    range && `part ${describeRangeShort(range)}`,
    `made ${linkDate(createdAt)}`,
  ]
    .filter(Boolean)
    .join(' · ')

/**
 * Copied first, because `reverse` works in place and would turn the caller's log around. The log
 * is taken to be oldest first.
 */
export const listensNewestFirst = (log: readonly Listen[]) => [...log].reverse()
