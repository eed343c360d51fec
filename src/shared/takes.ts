/** An input with more is mixed down to stereo before it's recorded. */
export const MAX_TAKE_CHANNELS = 2

/** The most samples that the server takes in one request. */
export const TAKE_CHUNK_MAX_BYTES = 8 * 2 ** 20

/** Why the server takes no more of a recording; nothing is gained by sending on. */
export type TakeRefusal = 'disk_full' | 'take_full'

/** What a recording has become. */
export interface SavedTake {
  sourceId: string
  parentSourceId: string | null
  durationSeconds: number
  fileName: string
  /** False while the WAV stands in for audio that couldn't be encoded. */
  encoded: boolean
}

/** Live takes of one family. The track they were recorded of counts as one: it is Take 1. */
export const MAX_FAMILY_TAKES = 7

export const familyHasRoom = (liveTakes: number) => liveTakes < MAX_FAMILY_TAKES

/** What a family calls its take. It always says "Take", whatever the edition. */
export function takeName(familyTitle: string | null, takeNumber: number) {
  const title = familyTitle?.trim()
  return title ? `${title} — Take ${takeNumber}` : `Take ${takeNumber}`
}
