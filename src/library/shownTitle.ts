import { resolveSuggestedTitle, type TitleSuggestion } from '../shared/displayTitle.ts'
import { voiceMemosName } from '../voice-memos/memoNames.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'

/** The title people see, also in file names and captions. What is deleted is told by `displayTitleFor` instead. */
export const shownTitleFor = (
  record: Pick<VoiceMemoRecord, 'title' | 'rawMetadata' | 'originalRelativePath'>,
  suggestion: TitleSuggestion,
) => resolveSuggestedTitle(suggestion) ?? voiceMemosName(record) ?? record.title
