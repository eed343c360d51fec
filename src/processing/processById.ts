import { getTitleSuggestion } from '../database/titleSuggestions.ts'
import { protectUserWrittenTranscript } from '../database/userTranscripts.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { Library } from '../library/library.ts'
import { analyzeRecordingRecord, audioPathOf } from './analyzeRecording.ts'
import { type ProcessRecordingOptions, processRecordingRecord } from './processRecording.ts'

export type ProcessRequestOptions = Pick<ProcessRecordingOptions, 'retitle' | 'transcribeOnly' | 'onProgress'>

/** Half an id will do: the first recording whose id begins with it is meant. */
async function findRecording(id: string, withIndex: WithIndex) {
  const { records } = await new Library(undefined, withIndex).list()
  const recording =
    records.find(({ sourceId }) => sourceId === id) ?? records.find(({ sourceId }) => sourceId.startsWith(id))
  if (!recording) throw new Error('Recording not found')
  audioPathOf(recording)
  return recording
}

/**
 * Does what the user asks of one recording. A title that they typed gives way to the new one they asked for; their words
 * are kept, and protected again where no new ones came.
 */
export async function processRecordingById(
  id: string,
  options: ProcessRequestOptions = {},
  withIndex: WithIndex = libraryIndex,
) {
  const titleOf = (sourceId: string) => withIndex((index) => getTitleSuggestion(index, sourceId))
  // At once: to find the recording may take a while, and the user may type another title meanwhile.
  const title = titleOf(id)
  const recording = await findRecording(id, withIndex)
  const { sourceId } = recording
  const replacedTitle = sourceId === id ? title : titleOf(sourceId)
  try {
    const asked = { ...options, replacedTitle, saveUserTextFirst: true }
    return await processRecordingRecord(recording, asked, withIndex)
  } finally {
    withIndex((index) => protectUserWrittenTranscript(index, sourceId))
  }
}

/** Listens to a recording, but neither writes down its words nor names it. */
export const analyzeRecordingById = async (id: string, withIndex: WithIndex = libraryIndex) =>
  analyzeRecordingRecord(await findRecording(id, withIndex), withIndex)
