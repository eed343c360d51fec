interface ProgressBarProps {
  label: string
  /** Null as long as nobody can say. */
  value: number | null
  max: number
}

export function ProgressBar({ label, value, max }: ProgressBarProps) {
  const percent = value !== null && max > 0 ? Math.round(Math.min(value / max, 1) * 100) : 0
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={max || 1}
      aria-valuenow={value ?? undefined}
      className="mt-3 h-1 overflow-hidden rounded-full bg-line"
    >
      <div className="h-full bg-accent transition-[width]" style={{ width: `${percent}%` }} />
    </div>
  )
}
