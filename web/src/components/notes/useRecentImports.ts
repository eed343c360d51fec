/*
 * Lists the last imports and takes one back in two steps. `ask` reads what has changed since the
 * import and stores it as the question; `undo` then carries out the answer, refreshes the library
 * and reads the list again. Progress and errors go to the caller's `tell`, so they share its
 * message line.
 */
import { useEffect, useRef, useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { ImportBatchChanges, ImportBatchSummary } from '#shared/notesImport.ts'
import { fetchRecentImports, undoImportBatch } from '../../data/api/notesImport.ts'
import { useLibrary } from '../../state/library.tsx'
import { undoneLine } from './notesImport.ts'
import { readBatchChanges } from './readBatchChanges.ts'
import type { Message } from './useNotesImport.ts'

/** The last imports, and the way back from them. */
export function useRecentImports(tell: (message: Message | null) => void, isImporting: boolean) {
  const { refresh, editsSaved, sendEdit, lastUndone } = useLibrary()
  const [batches, setBatches] = useState<readonly ImportBatchSummary[]>([])
  const [question, setQuestion] = useState<{ batchId: string; changes: ImportBatchChanges } | null>(null)
  // A ref rather than state: it changes at once, so a second click before the next render is
  // already turned away.
  const isAsking = useRef(false)
  const [isUndoing, setUndoing] = useState(false)

  // A failed read is passed over in silence and leaves the list as it was.
  const read = () => fetchRecentImports().then(setBatches, () => {})
  // biome-ignore lint/correctness/useExhaustiveDependencies: an import may have ended, or what was undone have been one
  useEffect(() => void read(), [lastUndone, isImporting])

  const ask = async (batchId: string) => {
    if (isAsking.current) return
    isAsking.current = true
    // Notes is read for that, which may take seconds.
    tell({ text: 'Checking the import…', isError: false })
    try {
      // What was changed just now counts as well.
      await editsSaved()
      // The question is set only once the changes are known, so an error leaves no half-filled
      // question behind.
      setQuestion({ batchId, changes: await readBatchChanges(batchId) })
      tell(null)
    } catch (error) {
      tell({ text: errorMessage(error), isError: true })
    }
    // Reached after an error too, since the catch doesn't rethrow; otherwise no further question
    // could be asked.
    isAsking.current = false
  }

  const undo = async (batchId: string, removeChanged: boolean) => {
    setUndoing(true)
    try {
      // `removeChanged` says whether changed tracks go as well. The reply decides the message, as
      // some may be kept even then.
      const { removed, kept } = await sendEdit(() => undoImportBatch(batchId, removeChanged))
      tell({ text: undoneLine(removed.length, kept.length), isError: false })
      await refresh({ force: true })
    } catch (error) {
      tell({ text: errorMessage(error), isError: true })
    }
    setUndoing(false)
    setQuestion(null)
    // Runs whether the undo worked or not, so the list shows what the server now holds.
    await read()
  }

  return { batches, question, ask, close: () => setQuestion(null), undo, isUndoing }
}
