import { cutText } from './cutText.ts'

const MAX_UNITS = 120
/** A file name may have 255 bytes. What is left here is for " (part)", a number and the extension. */
const MAX_BYTES = 230

function bytesOf(character: string) {
  const point = character.codePointAt(0) ?? 0
  if (point < 0x80) return 1
  if (point < 0x800) return 2
  return point < 0x1_0000 ? 3 : 4
}

function cutToBytes(text: string) {
  let cut = ''
  let bytes = 0
  for (const character of text) {
    bytes += bytesOf(character)
    if (bytes > MAX_BYTES) break
    cut += character
  }
  return cut
}

/** A title as the name of a file, without its extension. A dot in front would hide the file, so it goes. */
export function safeFileStem(title: string) {
  const name = title
    .replace(/\s+/g, ' ')
    .replace(/[\\/:*?"<>|\p{Cc}]+/gu, '-')
    .replace(/^[ .]+/, '')
    .trim()
  return cutToBytes(cutText(name, MAX_UNITS)) || 'recording'
}
