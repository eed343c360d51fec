import { resolveSuggestedTitle, type TitleSuggestion } from '../shared/titles.ts'
import { voiceMemosName } from './titles.ts'
import type { VoiceMemoRecord } from './types.ts'

/** The title people see, also in file names and captions. What is deleted is told by `displayTitleFor` instead. */
export const shownTitleFor = (
  record: Pick<VoiceMemoRecord, 'title' | 'rawMetadata' | 'originalRelativePath'>,
  suggestion: TitleSuggestion,
) => resolveSuggestedTitle(suggestion) ?? voiceMemosName(record) ?? record.title
