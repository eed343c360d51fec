/** The lines that say something, without the space around them. */
export const textLines = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)

/** Answers the same text for lines that differ only in case and in how they end. */
export const normalizedLine = (line: string) =>
  line
    .trim()
    .toLowerCase()
    .replace(/[.!?…,;:]+$/, '')
