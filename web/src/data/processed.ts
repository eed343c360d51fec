import type { UiRecording } from './types.ts'

/** Either is enough: a guitar part gets a title and has no words. */
export const isProcessed = ({
  transcribedAt,
  suggestedTitle,
}: Pick<UiRecording, 'transcribedAt' | 'suggestedTitle'>) => Boolean(transcribedAt || suggestedTitle)
