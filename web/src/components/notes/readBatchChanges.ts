import { fetchBatchChanges } from '../../data/api/notesImport.ts'
import { refusedWords } from '../../state/refusedWords.ts'

/** What an undo of the import would take. The server takes a track for unchanged whose new words it couldn't save. */
export async function readBatchChanges(batchId: string) {
  const changes = await fetchBatchChanges(batchId)
  const ids = [...changes.unchanged, ...changes.changed.map(({ sourceId }) => sourceId)]
  if (ids.some((id) => refusedWords.get().has(id))) throw new Error('What you typed isn’t saved yet.')
  return changes
}
