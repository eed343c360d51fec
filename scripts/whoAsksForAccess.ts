import { APP_DISPLAY_NAME } from '../src/app/product.ts'

/** As macOS calls them, by what they call themselves in `TERM_PROGRAM`. */
const TERMINALS = new Map([
  ['Apple_Terminal', 'Terminal'],
  ['iTerm.app', 'iTerm'],
  ['WarpTerminal', 'Warp'],
  ['WezTerm', 'WezTerm'],
  ['ghostty', 'Ghostty'],
])

/** macOS takes what is started under a terminal for a part of it, so a developer would look for the app in vain. */
export function whoAsksForAccess({ TERM_PROGRAM = '' } = process.env) {
  const program = TERMINALS.get(TERM_PROGRAM) ?? 'the program this terminal runs in'
  return [
    `macOS asks about ${program}, not about ${APP_DISPLAY_NAME}: give it Full Disk Access, the microphone and Notes.`,
    `"Quit & Reopen" quits ${program}, and ${APP_DISPLAY_NAME} with it: run "npm start" again then.`,
  ].join('\n')
}
