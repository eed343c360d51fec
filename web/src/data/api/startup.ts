/*
 * Asks the server how the app stands as the window starts, and for access to the library. The
 * three fetches pass through `accept`, each with its own failure text, while the access request
 * answers even when it fails.
 */
import { type EditionResponse, isEdition } from '#shared/edition.ts'
import type { StartupResponse } from '#shared/startup.ts'
import { accept, readDirectly, request } from './requests.ts'

export const fetchStartup = async () =>
  accept<StartupResponse>(await request('startup'), { failed: 'Startup check failed' })

export const fetchEdition = async () =>
  accept<EditionResponse>(await request('edition'), {
    failed: 'Edition check failed',
    // An edition that `isEdition` doesn't know fails the check, and so does a name that isn't
    // text; an empty name passes.
    isWhole: ({ edition, appName }) => isEdition(edition) && typeof appName === 'string',
  })

interface Health {
  ok: boolean
  syncedStore: boolean
  recordCount: number
  notes: readonly string[]
}

export const fetchHealth = async () =>
  accept<Health>(await request('health'), { failed: 'Health check failed' })

/** Has the server try to read Voice Memos, which makes macOS list the app under Full Disk Access. */
export async function requestLibraryAccess() {
  try {
    // Awaited inside the `try`, so that a failed request and an unreadable body both end in the
    // answer with two `false`.
    const answer = await readDirectly(await request('library/request-access', { method: 'POST' }))
    return answer as { attempted: boolean; readable: boolean }
  } catch {
    return { attempted: false, readable: false }
  }
}
