import { useId } from 'react'

/** Each bar stands between its top and its bottom, and is white down to its split. */
const BARS = [
  { x: 261, top: 282, split: 436, bottom: 741 },
  { x: 453, top: 167, split: 397, bottom: 856 },
  { x: 645, top: 357, split: 461, bottom: 666 },
]
const BAR_WIDTH = 118

/** The same in both themes. Its size comes from the caller. */
export function AppLogo({ className }: { className?: string }) {
  const id = useId()
  return (
    <svg viewBox="0 0 1024 1024" className={className} aria-hidden="true" focusable="false">
      <rect width="1024" height="1024" rx="230" fill="#000" />
      <rect x="15" y="15" width="994" height="994" rx="215" fill="none" stroke="#1B6D3F" strokeWidth="30" />
      {BARS.map(({ x, top, split, bottom }) => (
        <g key={x}>
          <clipPath id={`${id}${x}`}>
            <rect x={x} y={top} width={BAR_WIDTH} height={bottom - top} rx="40" />
          </clipPath>
          <g clipPath={`url(#${id}${x})`}>
            <rect x={x} y={top} width={BAR_WIDTH} height={bottom - top} fill="#35D97E" />
            <rect x={x} y={top} width={BAR_WIDTH} height={split - top} fill="#F9F9FA" />
          </g>
        </g>
      ))}
    </svg>
  )
}
