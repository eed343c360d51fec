import type { ReadableIndex } from '../database/access.ts'
import { jsonObject } from '../database/json.ts'
import { listDoubtedWords } from '../database/transcripts.ts'
import { isTranscriptTrusted, judgeStoredWords } from '../transcription/transcriptQuality.ts'

/** Takes whose words an earlier version took for noise, though they are a song's. */
export const listMisjudgedIds = (index: ReadableIndex) =>
  new Set(
    listDoubtedWords(index).flatMap(({ sourceId, evidenceJson, ...words }) => {
      const backgroundVoice = Boolean(jsonObject(evidenceJson)?.backgroundVoice)
      return isTranscriptTrusted(judgeStoredWords({ ...words, backgroundVoice })) ? [sourceId] : []
    }),
  )
