import type { LucideIcon } from 'lucide-react'
import { mergeClassNames } from '../../lib/classNames.ts'

interface TurningIconProps {
  Icon: LucideIcon
  isTurning: boolean
}

/** On a button, and turning for as long as what the button began goes on. */
export const TurningIcon = ({ Icon, isTurning }: TurningIconProps) => (
  <Icon
    aria-hidden
    className={mergeClassNames('size-4', isTurning && 'animate-spin motion-reduce:animate-none')}
  />
)
