/** Whether the caret is in the words of a take: nothing may take those away. */
export const isTypingWords = () => document.activeElement?.closest('.words-editor') != null
