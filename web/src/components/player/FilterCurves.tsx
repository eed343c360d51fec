import { EQ_FREQUENCIES } from '../../data/effects/eqBands.ts'
import { filterCurve } from '../../data/effects/eqFilterCurve.ts'

/** They are drawn on a sheet of this size, which then takes that of the bands. */
const COLUMN = 30
const HEIGHT = 120
const WIDTH = COLUMN * EQ_FREQUENCIES.length
const CENTERS = EQ_FREQUENCIES.map((_, band) => (band + 0.5) * COLUMN)

/** What both pass filters take away, over the sliders of the bands. */
export function FilterCurves({ hpfFreq, lpfFreq }: { hpfFreq: number; lpfFreq: number }) {
  const curves = [
    filterCurve('highpass', hpfFreq, CENTERS, WIDTH, HEIGHT),
    filterCurve('lowpass', lpfFreq, CENTERS, WIDTH, HEIGHT),
  ]
  return (
    <svg viewBox={`0 0 ${WIDTH} ${HEIGHT}`} preserveAspectRatio="none" aria-hidden="true" className="filters">
      {curves.map(
        (curve) =>
          curve && (
            <g key={curve.line}>
              <path d={curve.area} className="filter-area" />
              <path d={curve.line} className="filter-line" />
            </g>
          ),
      )}
    </svg>
  )
}
