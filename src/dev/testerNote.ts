import { join } from 'node:path'
import { repoRoot } from '../filesystem/repoRoot.ts'
import { runChild } from '../runtime/runChild.ts'
import { linesOf } from '../shared/linesOf.ts'

/** Words and context together. */
export const TESTER_NOTE_MAX_CHARS = 4000

const TESTER_NOTE_SENDER = 'Ottavel (app)'
const INBOX = 'developers'
const TIMEOUT_MS = 15_000

const oneLine = (text: string) =>
  linesOf(text)
    .map((line) => line.trim())
    .filter(Boolean)
    .join(' / ')

/** The note as it's filed, with what the window showed. Without words it's no note, and empty. */
export function testerNoteLine(text: string, context = '') {
  const words = oneLine(text)
  return words && [words, oneLine(context)].filter(Boolean).join(' ')
}

const noteScript = () => process.env.PELLUCRANE_QD_SCRIPT || join(repoRoot(import.meta.url), 'scripts', 'qd')

/** Files a note as a developer does by hand. Rejects with the script's own words. */
export async function sendTesterNote(line: string) {
  const { code, stderr, timedOut } = await runChild('python3', [noteScript(), INBOX, '--note', line], {
    env: { ...process.env, QD_AGENT: TESTER_NOTE_SENDER },
    timeoutMs: TIMEOUT_MS,
  })
  if (code === 0) return
  const reason = timedOut ? 'Filing the note took too long' : 'The note couldn’t be filed'
  throw new Error(stderr.trim() || reason)
}
