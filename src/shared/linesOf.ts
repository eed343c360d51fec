/** The lines of a text, whichever system ended them. */
export const linesOf = (text: string) => text.split(/\r\n?|\n/)
