import { isLyricsExportRunning } from '../apple-notes/lyricsExport.ts'
import { isLinkingNotes } from '../apple-notes/refreshNoteLinks.ts'
import { isGroupingLibrary } from '../grouping/refreshLibrary.ts'
import { isContainerSyncRunning } from '../sync/syncCoordinator.ts'
import { analyzeRunInProgress } from './analyzeRunRegistry.ts'
import type { ApiCall } from './route.ts'
import { inFlightProcess } from './routes/processing.ts'

/** Whatever changes the library, as its user knows it. */
export type Work =
  | 'the take being recorded'
  | 'the Process Library run'
  | 'the take being processed'
  | 'the export to Apple Notes'
  | 'the sync pass'
  /** All that is mostly over in an instant. */
  | 'the change being saved'

/**
 * All that is being done to the library beside this request, in the order in which it's told. It only says so: who can't go
 * on meanwhile refuses, waits or ends it.
 */
export function workInHand({ server, request }: ApiCall): Work[] {
  const asked = new Set<Work>()
  for (const [other, { work }] of server.changesInHand) {
    if (other !== request) asked.add(work ?? 'the change being saved')
  }
  const all: [Work, boolean][] = [
    ['the take being recorded', server.takes.isAtWork],
    ['the Process Library run', analyzeRunInProgress()],
    ['the take being processed', inFlightProcess.size > 0],
    ['the export to Apple Notes', isLyricsExportRunning()],
    ['the sync pass', isContainerSyncRunning()],
    ['the change being saved', isGroupingLibrary() || isLinkingNotes()],
  ]
  return all.flatMap(([work, isUnderWay]) => (isUnderWay || asked.has(work) ? work : []))
}
