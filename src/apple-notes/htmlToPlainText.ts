const ENTITIES: Record<string, string> = {
  '&nbsp;': ' ',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
  '&amp;': '&',
}

/** The words of a note's body, a line each as Notes shows them, with one empty line at most between paragraphs. */
export const htmlToPlainText = (html: string) =>
  html
    // Notes begins a new line in the source for each line of the text.
    .replace(/>\n/g, '>')
    .replace(/<br\s*\/?>|<\/(?:div|p|h[1-6]|li|tr)\s*>/gi, '\n')
    .replace(/<[^>]*>/g, '')
    .replace(/&(?:nbsp|lt|gt|quot|#39|amp);/gi, (entity) => ENTITIES[entity.toLowerCase()] ?? entity)
    .replace(/[^\S\n]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
