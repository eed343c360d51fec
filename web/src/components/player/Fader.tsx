/*
 * Draws an upright slider between its value and its label. It holds no value: db comes from the
 * caller, and a move only reports the new number through onChange.
 */
import type { ReactNode } from 'react'
import { formatDb } from '../../data/effects/effectLabels.ts'
import type { Range } from '../../data/effects/range.ts'
import { Slider } from '../controls/Slider.tsx'

interface FaderProps {
  /** Under it. */
  label: string
  /** What is read out before the value. */
  name: string
  /**
   * Spread onto the slider as its props, before value and onChange, which therefore win.
   */
  range: Range
  db: number
  onChange: (db: number) => void
  /** Behind it. */
  children?: ReactNode
}

/** An upright slider. */
export const Fader = ({ label, name, range, db, onChange, children }: FaderProps) => (
  <div className="fader" data-moved={db !== 0}>
    <span className="fader-value">{formatDb(db)}</span>
    <div className="fader-track">
      {children}
      <Slider
        aria-label={`${name}, ${formatDb(db)}`}
        aria-valuetext={formatDb(db)}
        {...range}
        value={db}
        onChange={({ target }) => onChange(target.valueAsNumber)}
      />
    </div>
    <span className="fader-label">{label}</span>
  </div>
)
