import { ProgressBar } from './ProgressBar.tsx'

/** How far the exchange with the phone is, from 0 to 1. */
export const SyncMeter = ({ fraction }: { fraction: number | null }) => (
  <ProgressBar
    label="iPhone sync progress"
    value={fraction === null ? null : Math.round(fraction * 100)}
    max={100}
    pulses
  />
)
