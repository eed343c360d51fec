import { APP_DISPLAY_NAME } from '../../src/app/product.ts'
import { HEIGHT, MARGIN, WIDTH } from './picture.ts'

export interface VideoWords {
  title: string
  /** The first name of whoever made the video; empty when it isn't known. */
  sender: string
}

/** How wide a line may be, in letter heights. */
const LINE_WIDTH = 18
const WIDE = /[MW\u1100-\u11ff\u2e80-\ud7ff\uf900-\ufaff\ufe30-\ufe6f\uff00-\uff60]|[\u{10000}-\u{10ffff}]/u

/** No letter of the usual typefaces is wider on average, so that nothing runs out of the picture. */
function widthOf(character: string) {
  if (WIDE.test(character)) return 1
  return /[\p{Lu}mw@%…]/u.test(character) ? 0.8 : 0.55
}

/** As much of a text as fits, up to a space where there is one, and what is left of it. */
function takeLine(text: string): [string, string] {
  let width = 0
  let end = 0
  for (const character of text) {
    width += widthOf(character)
    if (width > LINE_WIDTH) {
      const space = text.lastIndexOf(' ', end)
      const cut = space > 0 ? space : end
      return [text.slice(0, cut), text.slice(cut).trimStart()]
    }
    end += character.length
  }
  return [text, '']
}

/** A long title has two lines, and an ellipsis where even they are too short. */
export function titleLines(title: string) {
  const [first, rest] = takeLine(title.replace(/\s+/g, ' ').trim())
  const [second, tooMuch] = takeLine(rest)
  return [first, tooMuch ? `${second}…` : second].filter(Boolean)
}

/** Braces would begin a command, and so would a backslash before some letters: an invisible joiner keeps them apart. */
const asWritten = (text: string) => text.replaceAll('\\', '\\\u2060').replace(/[{}]/g, '\\$&')

const style = (name: string, size: number, colour: string, place: number, marginV: number) =>
  `Style: ${name},sans-serif,${size},&H00${colour},1,0,0,${place},${MARGIN},${MARGIN},${marginV}`

/** The words on the picture, as the subtitles that ffmpeg lays over it. */
export function subtitles({ title, sender }: VideoWords) {
  const name = sender.replace(/\s+/g, ' ').trim()
  const credit = name ? `${name} · made with ${APP_DISPLAY_NAME}` : `Made with ${APP_DISPLAY_NAME}`
  const line = (styleName: string, text: string) => `Dialogue: 0:00:00.00,9:00:00.00,${styleName},${text}`
  return `[Script Info]
ScriptType: v4.00+
PlayResX: ${WIDTH}
PlayResY: ${HEIGHT}
WrapStyle: 2

[V4+ Styles]
Format: Name, Fontname, Fontsize, PrimaryColour, BorderStyle, Outline, Shadow, Alignment, MarginL, MarginR, MarginV
${style('Title', 25, 'F5F5F5', 7, 28)}
${style('Credit', 14, 'A8A0A0', 1, 22)}

[Events]
Format: Start, End, Style, Text
${line('Title', titleLines(title).map(asWritten).join('\\N'))}
${line('Credit', asWritten(credit))}
`
}
