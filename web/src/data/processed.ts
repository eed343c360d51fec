import type { UiRecording } from './types.ts'

/** Either is enough: a guitar part gets a title and has no words. */
export const isProcessed = ({
  transcribedAt,
  suggestedTitle,
}: Pick<UiRecording, 'transcribedAt' | 'suggestedTitle'>) => Boolean(transcribedAt || suggestedTitle)

/** It's being heard and written down because the user asked for it. */
export const isBeingProcessed = ({ processingState }: Pick<UiRecording, 'processingState'>) =>
  processingState === 'transcribing' || processingState === 'analyzing'
