import { elapsedClock } from '#shared/clock.ts'
import { UNREACHABLE } from '../../data/api/requests.ts'
import { withAppName } from '../../data/appName.ts'
import type { UploadEnd } from './takeUploader.ts'

/** What ends a recording before its user does, or keeps its end from the server. */
export type EarlyEnd = UploadEnd | 'input' | 'unsent'

const WHY: Record<EarlyEnd, string> = {
  input: 'the microphone was unplugged or changed',
  disk_full: 'the disk is full',
  take_full: 'no recording can be longer',
  gone: 'a restart or another window interrupted it',
  unsent: 'Pellucrane’s server didn’t answer',
}

/** Nobody should take what is saved for all that they sang. */
export function endedEarlyText(why: EarlyEnd, savedSeconds: number) {
  const saved = savedSeconds > 0 ? `${elapsedClock(savedSeconds)} of it is saved.` : 'Nothing of it is saved.'
  return `The last recording ended early: ${withAppName(WHY[why])}. ${saved}`
}

/** `code` is the server's word for a reason that the user can do something about. */
export function notBegunText({ message, code }: { message: string; code: string | null }) {
  const isServerAway = message === UNREACHABLE
  const why = isServerAway ? withAppName('Quit Pellucrane and open it again.') : message
  return `The recording couldn’t begin. ${code === 'disk_full' ? 'The disk is full.' : why}`
}
