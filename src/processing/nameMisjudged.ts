import { refreshNoteLinks } from '../apple-notes/refreshNoteLinks.ts'
import { getTitleSuggestion } from '../database/titleSuggestions.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import type { PassControl } from '../runtime/passControl.ts'
import { isPhoneId } from '../shared/sourceIds.ts'
import { isNoSpeechTitle } from '../title/noSpeechTitle.ts'
import { titleModelReady } from '../title/titleModelReady.ts'
import { runTitleSuggestions } from '../title/titleRun.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { isMadeElsewhere } from './pendingRecordings.ts'

/**
 * Names takes whose words were taken for noise, from these words: nobody listens to them again. With that their new verdict
 * is stored, so each gets one try. Answers those that have to wait for the next pass.
 */
export async function nameMisjudged(
  takes: readonly VoiceMemoRecord[],
  control?: PassControl,
  withIndex: WithIndex = libraryIndex,
) {
  const named: string[] = []
  let left: readonly VoiceMemoRecord[] = []
  for (const [at, take] of takes.entries()) {
    if (control?.shouldStop() || control?.isAwaited?.() || !titleModelReady()) {
      left = takes.slice(at)
      break
    }
    const { sourceId } = take
    // Other devices name their own.
    if (isPhoneId(sourceId) || isMadeElsewhere(take)) continue
    const title = withIndex((index) => getTitleSuggestion(index, sourceId))?.suggestedTitle ?? ''
    await runTitleSuggestions(
      { recordings: [take], force: true, reuseTranscript: true, suggestTitle: isNoSpeechTitle(title) },
      withIndex,
    )
    named.push(sourceId)
  }
  if (named.length) await refreshNoteLinks({ recordingIds: named }, withIndex)
  return left.map(({ sourceId }) => sourceId)
}
