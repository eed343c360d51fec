import { METER_SEGMENTS, meterSegmentColor } from './meter.ts'

const SEGMENTS = Array.from({ length: METER_SEGMENTS }, (_, index) => index)

/** How loud the microphone is, from 0 to 1. */
export const InputMeter = ({ level }: { level: number }) => (
  // biome-ignore lint/a11y/useSemanticElements: a <meter> draws itself
  <div
    role="meter"
    aria-label="Input level"
    aria-valuemin={0}
    aria-valuemax={100}
    aria-valuenow={Math.round(level * 100)}
    className="record-meter"
  >
    {SEGMENTS.map((index) => (
      <span key={index} className={meterSegmentColor(level, index)} />
    ))}
  </div>
)
