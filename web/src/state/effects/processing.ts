/*
 * Moves a recording between the states 'analyzing', 'ready' and 'failed', and merges the outcome
 * of an analysis into it. Each handler gives updateRecording a function that returns just the
 * fields to change.
 */
import { failedDescription } from '../../data/uiRecording.ts'
import { type Effects, updateRecording } from '../libraryState.ts'

export const processing = {
  SET_ANALYZING: (state, { id }) => updateRecording(state, id, () => ({ processingState: 'analyzing' })),
  CLEAR_PROCESSING: (state, { id }) => updateRecording(state, id, () => ({ processingState: 'ready' })),
  // Outside 'failed' the empty object asks for no change, so a finished recording isn't sent back
  // to 'analyzing'.
  RETRY_PROCESSING: (state, { id }) =>
    updateRecording(state, id, ({ processingState }) =>
      processingState === 'failed' ? { processingState: 'analyzing' } : {},
    ),

  APPLY_ANALYSIS: (state, { id, status, error, contentStyle, description, backgroundVoice, ...heard }) =>
    updateRecording(state, id, ({ classification }) => {
      if (status === 'failed') {
        return {
          processingState: 'failed',
          classification: { ...classification, contentDescription: failedDescription(error), confidence: 0 },
        }
      }
      // A style that the user chose outlives the analysis, both on the recording and in its
      // classification: spreading false adds no field, so the old value stays.
      const ownStyle = classification.contentStyleSource === 'user'
      return {
        processingState: 'ready',
        backgroundVoice: backgroundVoice ?? false,
        ...(!ownStyle && { contentStyle }),
        classification: {
          ...classification,
          ...(!ownStyle && { contentStyle }),
          contentDescription: description,
          confidence: heard.confidence,
          components: heard.components,
        },
      }
    }),
} satisfies Partial<Effects>
