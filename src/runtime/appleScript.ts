/** Makes a text safe between the quotes of an AppleScript. */
export const escapeAppleScriptString = (text: string) =>
  text.replace(/[\\"]/g, '\\$&').replaceAll('\r', '\\r').replaceAll('\n', '\\n')
