/*
 * Joins the local list of private links with what the control plane says about them.
 * `listPrivateLinks` asks about a recording's links side by side through `viewOf`, and a null view
 * takes the link off the list. `revokeStoredPrivateLink` forgets a link only once its revocation
 * went through, so a failed one can be tried again.
 */
import type { PrivateLinkView } from '../shared/privateShare.ts'
import {
  type PrivateLinkEntry,
  privateLinkExpiredLocally,
  privateLinksFor,
  removePrivateLinks,
} from './privateLinkStore.ts'
import { fetchPrivateLinkStats, revokePrivateLink } from './privateLinks.ts'

/** Null for a link that has ended. */
async function viewOf(entry: PrivateLinkEntry): Promise<PrivateLinkView | null> {
  if (privateLinkExpiredLocally(entry)) return null
  const answer = await fetchPrivateLinkStats(entry.token)
  if (answer.kind === 'gone' || (answer.kind === 'ok' && !answer.stats.open)) return null
  const { recordingId: _, ...link } = entry
  if (answer.kind === 'error') {
    return { ...link, status: 'unknown', listens: null, log: [], error: answer.message }
  }
  const { listens, log } = answer.stats
  return { ...link, status: 'open', listens, log }
}

/** The links of a recording that still open, the newest first. What has ended leaves this Mac's list. */
export async function listPrivateLinks(recordingId: string) {
  const entries = privateLinksFor(recordingId)
  const views = await Promise.all(entries.map(viewOf))
  // `views` has the order of `entries`, so one index fits both. A link whose state is unknown has
  // a view and therefore stays.
  removePrivateLinks(entries.flatMap(({ token }, at) => (views[at] ? [] : [token])))
  return views.filter((view) => view !== null)
}

export async function revokeStoredPrivateLink(token: string) {
  const result = await revokePrivateLink(token)
  if (result.ok) removePrivateLinks([token])
  return result
}
