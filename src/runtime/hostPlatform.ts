import { platform } from 'node:os'

let pretended: NodeJS.Platform | undefined

/** The one place that knows what system this is, so that the Mac's branches can be tried on any machine. */
export const hostPlatform = (): NodeJS.Platform => pretended ?? platform()

export const isMac = () => hostPlatform() === 'darwin'

/** For tests: act as on that system, until called with nothing. */
export function pretendPlatform(system?: NodeJS.Platform) {
  pretended = system
}
