import { once } from 'node:events'
import type { WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { syncAppleNotes } from './syncAppleNotes.ts'

const PATIENCE_MS = 10_000

/** For what must know how Notes is at this moment. Where Notes doesn't say so in time, the last sync counts. */
export async function readNotesFirst(withIndex: WithIndex, patienceMs = PATIENCE_MS) {
  const signal = AbortSignal.timeout(patienceMs)
  const late = once(signal, 'abort').then(() => null)
  const result = await Promise.race([syncAppleNotes({ signal }, withIndex), late])
  if (!result?.ok) logger.warn('apple_notes.not_read_first', { error: result?.error ?? 'Notes is too slow' })
}
