/**
 * Draws a thin bar filled to value / max in whole percent, and gives the same numbers to screen
 * readers.
 */
interface ProgressBarProps {
  label: string
  value: number
  max: number
}

export function ProgressBar({ label, value, max }: ProgressBarProps) {
  // A max of 0 gives 0 instead of dividing by zero; 1 of 3 gives 33, and 3 of 2 is held at 100.
  const percent = max > 0 ? Math.round(Math.min(value / max, 1) * 100) : 0
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={max || 1}
      aria-valuenow={value}
      className="mt-3 h-1 overflow-hidden rounded-full bg-line"
    >
      <div className="h-full bg-accent transition-[width]" style={{ width: `${percent}%` }} />
    </div>
  )
}
