/** A recording's working title, whoever made it. */
export interface TitleSuggestionRow {
  sourceId: string
  originalTitle: string | null
  /** Null after an attempt that failed or was skipped. */
  suggestedTitle: string | null
  transcript: string | null
  sampleStartSeconds: number
  sampleSeconds: number
  transcribeBackend: string
  transcribeModel: string
  llmProvider: string | null
  llmModel: string | null
  latencyMs: number
  estimatedCostUsd: number
  suggestedAt: string
  status: 'ready' | 'failed' | 'skipped_semantic'
  error: string | null
  userEdited: boolean
}

export type TitleSuggestion = Pick<TitleSuggestionRow, 'status' | 'suggestedTitle'> | null | undefined

/** The suggestion as stored, if it is one that counts. */
export const resolveSuggestedTitle = (suggestion: TitleSuggestion) =>
  suggestion?.status === 'ready' && suggestion.suggestedTitle?.trim() ? suggestion.suggestedTitle : null

/**
 * The working title. A deleted recording stays hidden only while this is unchanged, so nothing else may be used to
 * write or test that: the name people see (which follows Voice Memos) would bring deleted recordings back.
 */
export const resolveDisplayTitle = (sourceTitle: string | null, suggestion: TitleSuggestion) =>
  resolveSuggestedTitle(suggestion) ?? sourceTitle

export const displayTitleFor = (recording: { title: string | null }, suggestion: TitleSuggestion) =>
  resolveDisplayTitle(recording.title, suggestion)
