import { clsx } from 'clsx'
import type { ComponentProps, CSSProperties } from 'react'

type SliderProps = Omit<ComponentProps<'input'>, 'type' | 'style'> & {
  min: number
  max: number
  value: number
}

/**
 * The filled share goes to the styles as --filled: 30 between 20 and 40 gives 0.5. So max has to
 * differ from min.
 */
export const Slider = ({ className, ...input }: SliderProps) => (
  <input
    {...input}
    type="range"
    className={clsx('slider', className)}
    style={{ '--filled': (input.value - input.min) / (input.max - input.min) } as CSSProperties}
  />
)
