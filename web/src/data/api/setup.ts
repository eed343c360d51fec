import type { LibrarySummary } from '#shared/analyzeRun.ts'
import { errorMessage } from '#shared/errorMessage.ts'
import type { LibraryPercent } from '#shared/libraryPercents.ts'
import type { NotesAccessSource, NotesAccessStatus } from '#shared/notesAccess.ts'
import { accept, readDirectly, request } from './requests.ts'

export const fetchLibrarySummary = async () =>
  accept<LibrarySummary>(await request('library/summary'), { failed: 'Library summary failed' })

/** Nobody waits for what is only noted. */
const note = (path: string, body: object) => void request(path, { method: 'POST', body }).catch(() => {})

export const logFirstUseEvent = (
  event: 'first_use.step' | 'first_use.open_library',
  at: { step: string; index: number },
) => note('first-use/log', { event, ...at })

/** When each title of the first processing was there to be read. */
export const logShowEvent = (event: string, fields: Record<string, string | number | undefined> = {}) =>
  note('show/log', { event, at: new Date().toISOString(), ...fields })

/** Counts an error that the user saw, by where setup stood and without its words. */
export const sendFunnelError = (errorStep: string) => note('funnel', { errorStep, code: 'step_error' })

let hasPlayed = false

/** Counts that somebody listens to their takes here: once, however often it's called. */
export function sendFirstPlayback() {
  if (!hasPlayed) note('funnel', { step: 'play.first' })
  hasPlayed = true
}

/** Setup is over: background work may begin, first with this share of what is already there. */
export async function completeFirstUse(libraryPercent: LibraryPercent | null) {
  const reply = await request('first-use/complete', { method: 'POST', body: { libraryPercent } })
  await accept(reply, { failed: 'Could not finish setup' })
}

/** Has macOS asked whether the app may read Notes; the user may take their time to answer. Never fails. */
export async function askNotesAccess(
  from: NotesAccessSource,
): Promise<{ status: NotesAccessStatus; error: string | null }> {
  try {
    const reply = await request('apple-notes/access', { method: 'POST', body: { from } })
    const { status, error } = (await readDirectly(reply)) as { status?: NotesAccessStatus; error?: string }
    return { status: status ?? (reply.ok ? 'granted' : 'failed'), error: error ?? null }
  } catch (error) {
    return { status: 'failed', error: errorMessage(error) }
  }
}
