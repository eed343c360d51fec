/** The words of a text without what stands around and between them, whatever its script. */
export const bareWords = (text: string) =>
  text
    // A sign that belongs to a letter stays; one that only colours an emoji is no word.
    .replace(/[^\p{L}\p{M}\p{N}\s']|\p{M}(?<!\p{L}\p{M}+)/gu, ' ')
    // Only an apostrophe within a word belongs to it.
    .replace(/'(?![\p{L}\p{N}])/gu, '')
    .replace(/(?<![\p{L}\p{M}\p{N}])'/gu, '')
    .split(/\s+/)
    .filter(Boolean)

/** The words of a text in lower case, without what stands around and between them. */
export const plainWords = (text: string) => bareWords(text.toLowerCase())
