/** A sentence longer than this is broken at its commas too. */
const LONG_SENTENCE = 64

/** The lines that words show as which a machine heard. It knows sentences alone; people's own words stand as they wrote them. */
export const splitLyricLines = (text: string) =>
  text
    .replace(/\s+/g, ' ')
    .trim()
    .split(/(?<=[.!?]) /)
    .flatMap((sentence) => (sentence.length > LONG_SENTENCE ? sentence.split(/(?<=,) /) : sentence))
    .filter(Boolean)
