import { mergeClassNames } from '../../lib/classNames.ts'

interface ProgressBarProps {
  label: string
  /** Null as long as nobody can say. */
  value: number | null
  max: number
  /** Shows that something is under way as long as nobody can say how far. */
  pulses?: boolean
}

export function ProgressBar({ label, value, max, pulses = false }: ProgressBarProps) {
  const percent = value !== null && max > 0 ? Math.round(Math.min(value / max, 1) * 100) : 0
  const isPulsing = pulses && value === null
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={max || 1}
      aria-valuenow={value ?? undefined}
      className="mt-3 h-1 overflow-hidden rounded-full bg-line"
    >
      <div
        className={mergeClassNames(
          'h-full bg-accent transition-[width]',
          isPulsing && 'w-1/3 animate-pulse motion-reduce:animate-none',
        )}
        style={isPulsing ? undefined : { width: `${percent}%` }}
      />
    </div>
  )
}
