/*
 * Finds notes to import, brings them in step by step, and lists, checks or undoes earlier batches.
 * The batch id ties it together: the first import step yields it, later steps send it along, and
 * the calls for changes and undo put it in their path.
 */
import type {
  ImportBatchChanges,
  ImportBatchSummary,
  ImportCandidatesReply,
  ImportResult,
  UndoImportResult,
} from '#shared/notesImport.ts'
import { accept, readIfJson, request } from './requests.ts'

const read = readIfJson
const batchPath = (batchId: string, about: string) =>
  `notes-import/batches/${encodeURIComponent(batchId)}/${about}`

/** The notes that look like lyrics and aren't here yet, or all that aren't. */
export const fetchImportCandidates = async ({ all = false } = {}) =>
  accept<ImportCandidatesReply>(await request(`notes-import/candidates${all ? '?all=1' : ''}`), {
    failed: 'Finding lyrics failed',
    read,
  })

/** Every step after the first names the batch that the first one's answer gave. */
export async function importStep(noteIds: readonly string[], batchId: string | null) {
  // A null batchId is left out of the body, not sent as null: for one note "a" the first step
  // sends just {"noteIds":["a"]}.
  const body = { noteIds, ...(batchId !== null && { batchId }) }
  const reply = await request('notes-import/import', { method: 'POST', body })
  return accept<ImportResult>(reply, { failed: 'Importing failed', read })
}

export async function fetchRecentImports() {
  const reply = await request('notes-import/batches')
  const { batches } = await accept<{ batches?: ImportBatchSummary[] }>(reply, {
    failed: 'Loading imports failed',
    read,
  })
  // An answer without batches counts as none, while a refusal has already thrown in accept.
  return batches ?? []
}

export const fetchBatchChanges = async (batchId: string) =>
  accept<ImportBatchChanges>(await request(batchPath(batchId, 'changes')), {
    failed: 'Checking the import failed',
    read,
  })

export async function undoImportBatch(batchId: string, removeChanged = false) {
  const reply = await request(batchPath(batchId, 'undo'), { method: 'POST', body: { removeChanged } })
  return accept<UndoImportResult>(reply, { failed: 'Undo import failed', read })
}
