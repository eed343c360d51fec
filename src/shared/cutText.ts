/** The first units of a text, without the first half of an emoji that the cut went through. */
export const cutText = (text: string, length: number) => text.slice(0, length).replace(/[\ud800-\udbff]$/, '')

export const cutWithEllipsis = (text: string, length: number) =>
  text.length > length ? `${cutText(text, length)}…` : text

/** The first characters of a text. An emoji counts as one, where `cutText` counts it as two. */
export const capChars = (text: string, length: number) => Array.from(text).slice(0, length).join('')
