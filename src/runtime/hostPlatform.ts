import { platform } from 'node:os'

let pretended: NodeJS.Platform | undefined

/**
 * The one place that knows what system this is, so that the Mac's branches can be tried on any machine. The tests name one
 * for all their processes, or on a Mac they would ask its owner's Notes.
 */
export const hostPlatform = () => pretended ?? (process.env.PELLUCRANE_PLATFORM || platform())

export const isMac = () => hostPlatform() === 'darwin'

/** For tests: act as on that system, until called with nothing. */
export function pretendPlatform(system?: NodeJS.Platform) {
  pretended = system
}
