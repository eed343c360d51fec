import { cutText } from './cutText.ts'

export const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim()

/** With its ellipsis, it's no longer than that. */
export function shortLine(text: string, longest: number) {
  const line = oneLine(text)
  return line.length > longest ? `${cutText(line, longest - 1).trimEnd()}…` : line
}
