let now: string | null = null

/** The recording that a pass of this process is at, for the line that the list draws beside it. */
export const processingNow = () => now

export function setProcessingNow(sourceId: string | null) {
  now = sourceId
}
