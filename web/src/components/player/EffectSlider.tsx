/*
 * A labelled slider for one numeric effect setting. It reads the live value by `field`, and each
 * move writes that same field back through `changeEffects`, so it holds no state of its own.
 */
import { EFFECT_RANGES } from '../../data/effects/effectSettings.ts'
import { Slider } from '../controls/Slider.tsx'
import { changeEffects, useLiveEffects } from './liveEffects.ts'

interface EffectSliderProps {
  /**
   * Limits the field to settings that have a range, which the slider spreads into its props.
   */
  field: keyof typeof EFFECT_RANGES
  label: string
  /** As the eye reads the number. */
  format: (value: number) => string
  /** As it's read out, where that differs. */
  say?: (value: number) => string
  disabled: boolean
}

/** One number of the effects. */
export function EffectSlider({ field, label, format, say = format, disabled }: EffectSliderProps) {
  // Subscribes to all the effects and picks one, so the number shown follows changes made
  // elsewhere too.
  const value = useLiveEffects()[field]
  return (
    <div className="effect-value" aria-disabled={disabled}>
      <span>{label}</span>
      <Slider
        aria-label={`${label} ${say(value)}`}
        {...EFFECT_RANGES[field]}
        value={value}
        disabled={disabled}
        onChange={({ target }) => changeEffects({ [field]: target.valueAsNumber })}
      />
      <span className="text-right">{format(value)}</span>
    </div>
  )
}
