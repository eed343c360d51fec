import { getRecordingState } from '../database/recordingState.ts'
import type { WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { shownMessage } from '../filesystem/shownMessage.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { type LyricsExportStatus, NO_LYRICS_EXPORT } from '../shared/notesExport.ts'
import { isWordsOnlyId } from '../shared/sourceIds.ts'
import { AppleNotesAutomationError } from './osascript.ts'
import { type LyricNoteItem, listExportFolder, type WrittenOutcome, writeNoteForSource } from './writeNote.ts'

let status = NO_LYRICS_EXPORT

export const lyricsExportStatus = (): LyricsExportStatus => ({ ...status })

export const isLyricsExportRunning = () => status.state === 'running'

interface LyricsExport {
  /** All of them, or as few as that takes while `only` one is wanted. */
  loadItems: (only?: string) => Promise<readonly LyricNoteItem[]>
  withIndex: WithIndex
  hasSound: (sourceId: string) => Promise<boolean>
  /** Attaches the track's sound to its note, and answers whether it's there. */
  sendSound: (item: LyricNoteItem, written: WrittenOutcome) => Promise<boolean>
}

/** Notes takes no more from the app: every further note would fail the same way. */
const isRefusal = (error: unknown) => error instanceof AppleNotesAutomationError && error.code !== 'failed'

/** The import of a track may have been undone since the items were read. */
const isTakenBack = (withIndex: WithIndex, { sourceId }: LyricNoteItem) =>
  isWordsOnlyId(sourceId) && withIndex((index) => getRecordingState(index, sourceId)) === 'deleted'

async function writeAll({ loadItems, withIndex, hasSound, sendSound }: LyricsExport) {
  const items = await loadItems()
  status.total = items.length
  // Before the first note, so that a refusal comes before anything is written.
  const listing = await listExportFolder()
  for (const item of items) {
    const readAgain = async () =>
      (await loadItems(item.sourceId)).find(({ sourceId }) => sourceId === item.sourceId)
    try {
      if (isTakenBack(withIndex, item)) {
        status.total--
        continue
      }
      const written = await writeNoteForSource(withIndex, listing, item, { hasSound, readAgain })
      if (written.tookSound && !(await sendSound(item, written)))
        status.soundless = [...status.soundless, item.title]
      status[written.outcome]++
      if (written.besideChanged) status.besideChanged++
    } catch (error) {
      if (isRefusal(error)) throw error
      status.failed++
      status.error ??= shownMessage(error)
      logger.warn('notes.export_note_failed', { sourceId: item.sourceId, message: errorMessage(error) })
    }
    status.done++
  }
}

async function run(work: LyricsExport) {
  try {
    await writeAll(work)
    status.state = 'done'
  } catch (error) {
    status.state = 'failed'
    status.error = shownMessage(error)
    status.errorCode = error instanceof AppleNotesAutomationError ? error.code : null
    logger.warn('notes.export_failed', { message: errorMessage(error) })
  }
}

/** Writes the notes in the background. While an export runs it's that one which is told of. */
export function startLyricsExport(work: LyricsExport) {
  if (!isLyricsExportRunning()) {
    status = { ...NO_LYRICS_EXPORT, state: 'running' }
    run(work)
  }
  return lyricsExportStatus()
}
