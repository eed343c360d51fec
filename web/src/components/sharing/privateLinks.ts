import { errorMessage } from '#shared/errorMessage.ts'
import type { PrivateShareLifetime } from '#shared/privateShare.ts'
import { acceptPrivateLink } from '../../data/api/privateLinks.ts'
import { copyTextInPage } from '../../lib/copyTextInPage.ts'
import { watched } from '../../lib/watched.ts'
import type { ShareTarget } from './shareTarget.ts'
import { ownSound, sendSound, soundToSend } from './soundToSend.ts'

export type PrivateLinkMaking = { target: ShareTarget; lifetime: PrivateShareLifetime } & (
  | { phase: 'creating' }
  | { phase: 'done'; link: string; copied: boolean }
  | { phase: 'error'; error: string }
)

/** The link that's being made or was just made, for as long as its dialog is open. */
export const privateLinkMaking = watched<PrivateLinkMaking | null>(null)

/** There's one at a time. */
export const isMakingLink = () => privateLinkMaking.get()?.phase === 'creating'

async function createPrivateLink(target: ShareTarget, lifetime: PrivateShareLifetime) {
  const sound = await (target.isClip ? ownSound(target) : soundToSend(target))
  return acceptPrivateLink(await sendSound('share-link', target, sound, { lifetime }))
}

/** Begins at once: the dialog has nothing left to ask. */
export async function makePrivateLink(target: ShareTarget, lifetime: PrivateShareLifetime) {
  if (isMakingLink()) return
  const making = { target, lifetime }
  privateLinkMaking.set({ ...making, phase: 'creating' })
  try {
    const { link, copied } = await createPrivateLink(target, lifetime)
    privateLinkMaking.set({ ...making, phase: 'done', link, copied: copied || (await copyTextInPage(link)) })
  } catch (error) {
    privateLinkMaking.set({ ...making, phase: 'error', error: errorMessage(error) })
  }
}
