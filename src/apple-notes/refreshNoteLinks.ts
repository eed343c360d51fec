import type { NoteLinkScope } from '../database/appleNoteLinks.ts'
import { hasLyricNotes } from '../database/appleNotes.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { threadWork } from '../runtime/threadWork.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { linkNotes } from './noteLinks.ts'

export interface NoteLinksQuestion {
  dbPath: string
  scope: NoteLinkScope
}

const linking = threadWork<NoteLinksQuestion, ReturnType<typeof linkNotes>>(
  new URL('./noteLinksThread.js', import.meta.url),
)

export const isLinkingNotes = linking.isUnderWay

/**
 * Suggests anew which takes sing which notes: for these notes, for these takes, or for all. Null after a failure, which is
 * logged; the old suggestions stay then.
 */
export async function refreshNoteLinks(scope: NoteLinkScope, withIndex: WithIndex = libraryIndex) {
  const startedAt = performance.now()
  try {
    // Without notes there is nothing to compare, which is how it is for most people.
    const { done, dbPath } = withIndex((index) => ({
      done: hasLyricNotes(index) ? null : linkNotes(index, scope),
      dbPath: index.name,
    }))
    const result = done ?? (await linking.ask({ dbPath, scope }))
    const fields = { ...result, ms: Math.round(performance.now() - startedAt) }
    // Each take that is worked on has its links refreshed, which would fill the log.
    if (scope.recordingIds) logger.debug('note_links.refresh', { ...fields, scope: 'takes' })
    else logger.info('note_links.refresh', { ...fields, scope: scope.noteIds ? 'notes' : 'all' })
    return result
  } catch (error) {
    logger.warn('note_links.refresh.failed', { message: errorMessage(error) })
    return null
  }
}
