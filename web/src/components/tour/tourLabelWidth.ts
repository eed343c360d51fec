/** Both sides together. */
const PADDING = 16
/** Where nothing can be measured. */
const LETTER_WIDTH = 7

let measuring: CanvasRenderingContext2D | null | undefined

/** How wide a label is that says this in small, half bold letters. */
export function tourLabelWidth(label: string) {
  measuring ??= document.createElement('canvas').getContext('2d')
  if (!measuring) return label.length * LETTER_WIDTH + PADDING
  measuring.font = `500 11px ${getComputedStyle(document.body).fontFamily}`
  return Math.ceil(measuring.measureText(label).width) + PADDING
}
