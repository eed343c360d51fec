/*
 * Checks the answer to a newly made private link, lists a recording's links and revokes one by its
 * token. The request that makes a link is sent by the caller, which hands its reply to
 * acceptPrivateLink.
 */
import type { CreatedPrivateLink, PrivateLinkView } from '#shared/privateShare.ts'
import { accept, readIfJson, request } from './requests.ts'

export type MadePrivateLink = Pick<CreatedPrivateLink, 'link' | 'lifetime' | 'expiresAt'> & {
  /** The app has put it on the clipboard already. */
  copied: boolean
}

export const acceptPrivateLink = (reply: Response) =>
  accept<MadePrivateLink>(reply, {
    failed: "Couldn't create the private link.",
    read: readIfJson,
    // Only an unlimited link may come without expiresAt; with any other lifetime the answer counts
    // as a failure.
    isWhole: ({ link, lifetime, expiresAt }) =>
      Boolean(link && lifetime && (expiresAt || lifetime === 'unlimited')),
  })

export async function fetchPrivateLinks(recordingId: string) {
  const reply = await request(`private-links?${new URLSearchParams({ recordingId })}`)
  const { links } = await accept<{ links: PrivateLinkView[] }>(reply, {
    failed: "Couldn't load the private links.",
    read: readIfJson,
    // A missing list is an error, so it can't pass for a recording without links.
    isWhole: (answer) => Array.isArray(answer.links),
  })
  return links
}

export async function revokeLinkByToken(token: string) {
  const reply = await request(`private-links/revoke?${new URLSearchParams({ token })}`, { method: 'POST' })
  await accept(reply, { failed: "Couldn't revoke the link.", read: readIfJson })
}
