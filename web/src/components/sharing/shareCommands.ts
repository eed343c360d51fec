import { FileVideo, Link, type LucideIcon, Music, Share } from 'lucide-react'
import { PRIVATE_SHARE_LIFETIMES } from '#shared/privateShare.ts'
import { watched } from '../../lib/watched.ts'
import type { TellError } from '../../state/trackCommands.ts'
import { LIFETIME_WORDS } from './linkWords.ts'
import { isMakingLink, makePrivateLink } from './privateLinks.ts'
import { RedditMark } from './RedditMark.ts'
import { shareToOther } from './share.ts'
import type { ShareTarget } from './shareTarget.ts'
import { isSaving, startAudioSave, startVideoSave } from './videoSave.ts'

type Deed = (target: ShareTarget, tell?: TellError) => void

/** A way to hand one track on. Each is declared once here, for all menus of a track; a selection isn't offered it. */
export interface ShareCommand {
  label: string
  Icon: LucideIcon
  isBusy?: () => boolean
  /** One deed, or several to choose from. */
  share: Deed | readonly { label: string; share: Deed }[]
}

/** What the dialog about Reddit is open for. */
export const redditTarget = watched<ShareTarget | null>(null)

export const shareLink: ShareCommand = {
  label: 'Share private link',
  Icon: Link,
  isBusy: isMakingLink,
  share: PRIVATE_SHARE_LIFETIMES.map((lifetime) => ({
    label: LIFETIME_WORDS[lifetime].label,
    share: (target) => void makePrivateLink(target, lifetime),
  })),
}

export const saveVideo: ShareCommand = {
  label: 'Save as Video…',
  Icon: FileVideo,
  isBusy: isSaving,
  share: (target) => void startVideoSave(target),
}

export const shareToReddit: ShareCommand = {
  label: 'Share to Reddit…',
  Icon: RedditMark,
  share: redditTarget.set,
}

export const saveAudio: ShareCommand = {
  label: 'Save Audio to Downloads',
  Icon: Music,
  isBusy: isSaving,
  share: (target) => void startAudioSave(target),
}

export const shareAudio: ShareCommand = {
  label: 'Share to Other…',
  Icon: Share,
  share: (target, tell) => void shareToOther(target, tell),
}
