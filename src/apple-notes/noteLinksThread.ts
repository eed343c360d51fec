import { parentPort, workerData } from 'node:worker_threads'
import { withIndexAt } from '../database/withIndex.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { linkNotes } from './noteLinks.ts'
import type { NoteLinksQuestion } from './refreshNoteLinks.ts'

// The thread that compares notes with takes. It answers with how much was compared and found, and ends.

try {
  const { dbPath, scope }: NoteLinksQuestion = workerData
  parentPort?.postMessage(withIndexAt(dbPath)((index) => linkNotes(index, scope)))
} catch (error) {
  // An error of a class that isn't Node's own arrives without its message.
  throw new Error(errorMessage(error))
}
