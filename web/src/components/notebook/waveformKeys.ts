import type { TrimWindow } from '#shared/trimWindow.ts'

const SEEK_STEP_SECONDS = 5

/** Where a key on the waveform leads; null for one that isn't its own. */
export function waveformSeekTarget(
  { key, shiftKey }: Pick<KeyboardEvent, 'key' | 'shiftKey'>,
  position: number,
  { startSeconds, endSeconds }: TrimWindow,
) {
  const step = shiftKey ? 2 * SEEK_STEP_SECONDS : SEEK_STEP_SECONDS
  switch (key) {
    case 'ArrowLeft':
      return position - step
    case 'ArrowRight':
      return position + step
    case 'Home':
      return startSeconds
    case 'End':
      return endSeconds
    default:
      return null
  }
}
