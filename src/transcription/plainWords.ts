/** The words of a text in lower case without what stands around and between them, whatever its script. */
export const plainWords = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\s']/gu, ' ')
    // Only an apostrophe within a word belongs to it.
    .replace(/'(?![\p{L}\p{N}])/gu, '')
    .replace(/(?<![\p{L}\p{M}\p{N}])'/gu, '')
    .split(/\s+/)
    .filter(Boolean)
