import { getRecordingLabelsByIds, setRecordingLabels } from '../src/database/labels.ts'
import { upsertTranscript } from '../src/database/machineTranscripts.ts'
import { openWorkbenchIndex } from '../src/database/open.ts'
import { updateUserTitle, upsertTitleSuggestion } from '../src/database/titleSuggestions.ts'
import { resetUserTranscript, updateUserTranscript } from '../src/database/userTranscripts.ts'

const SOURCE_IDS = ['memo-1', 'memo-2', 'take:3', 'rec:4']

/** Enough for every kind of edit to come to every recording, whatever is drawn. */
const LEAST_EDITS = 500

const pick = <T>(items: readonly T[]) => items[Math.floor(Math.random() * items.length)] as T

/**
 * Works on a few recordings for a while as the user, the watcher and the command line do: each opens the index for a
 * short piece of work. Every text is used once. Answers the user's own titles and tags: their words
 * needn't all be told, since later ones take their place.
 */
export function editAtRandom(indexPath: string, writer: string, seconds: number) {
  const mine: string[] = []
  let count = 0
  const machine = {
    sampleStartSeconds: 0,
    sampleSeconds: 30,
    transcribeBackend: 'whisper',
    transcribeModel: 'small',
    error: null,
  }
  const end = Date.now() + seconds * 1000
  // A busy machine may do little in that time, and each recording is to get something of everything.
  while (Date.now() < end || count < LEAST_EDITS) {
    const index = openWorkbenchIndex(indexPath)
    try {
      for (let left = Math.ceil(Math.random() * 20); left > 0; left--) {
        const sourceId = pick(SOURCE_IDS)
        const text = `${writer} ${++count}`
        const force = Math.random() < 0.2
        const fails = Math.random() < 0.2
        const own = () => mine.push(text)
        const edits = [
          () => {
            updateUserTitle(index, sourceId, text)
            own()
          },
          () =>
            upsertTitleSuggestion(
              index,
              {
                ...machine,
                sourceId,
                status: fails ? 'failed' : 'ready',
                originalTitle: null,
                suggestedTitle: fails ? null : text,
                transcript: null,
                llmProvider: null,
                llmModel: null,
                latencyMs: 0,
                estimatedCostUsd: 0,
              },
              { force },
            ),
          () => updateUserTranscript(index, sourceId, [{ t: 0, text }]),
          () =>
            upsertTranscript(
              index,
              {
                ...machine,
                sourceId,
                status: 'ready',
                text,
                segments: [{ t: 0, text }],
                isPartial: false,
              },
              { force },
            ),
          () => {
            const tags = getRecordingLabelsByIds(index, [sourceId]).get(sourceId)?.tags ?? []
            setRecordingLabels(index, [{ sourceId, tags: [...tags.slice(-3), text], note: text }])
            own()
          },
          () => {
            try {
              resetUserTranscript(index, sourceId)
            } catch (error) {
              if (!String(error).includes('No transcript to reset')) throw error
            }
          },
        ]
        pick(edits)()
      }
    } finally {
      index.close()
    }
  }
  return mine
}
