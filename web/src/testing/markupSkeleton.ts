/** What markup says, whatever it looks like: its lines, and which words are bold, italic and underlined. */
export const markupSkeleton = (markup: string) =>
  markup
    .replace(/<(\/?(?:strong|em|u))(?:\s[^>]*)?>/g, '\u0001$1\u0002')
    .replace(/<br\s*\/?>|<\/?(?:p|div|li|ul|ol|h[1-6]|section|label|button|article)(?:\s[^>]*)?>/g, '\n')
    .replace(/<[^>]*>/g, '')
    .replaceAll('\u0001', '<')
    .replaceAll('\u0002', '>')
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
    .join('\n')
