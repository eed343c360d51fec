import type { ComponentProps } from 'react'
import { ARCHIVE_WIDTH_MAX } from './archiveWidth.ts'

interface WidthSeparatorProps extends ComponentProps<'div'> {
  width: number
  minimum: number
  isDragging: boolean
}

/** Between the library and the track; it widens the one by the other. */
export const WidthSeparator = ({ width, minimum, isDragging, ...handlers }: WidthSeparatorProps) => (
  // biome-ignore lint/a11y/useSemanticElements: a rule can't be dragged
  <div
    role="separator"
    aria-orientation="vertical"
    aria-label="Library column width"
    aria-valuenow={width}
    aria-valuemin={minimum}
    aria-valuemax={ARCHIVE_WIDTH_MAX}
    tabIndex={0}
    data-tip="Drag to widen or narrow the library; double-click to reset"
    className={isDragging ? 'separator dragging' : 'separator'}
    {...handlers}
  />
)
