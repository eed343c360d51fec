import {
  type ImportBatchChanges,
  type ImportBatchSummary,
  type ImportCandidate,
  type ImportResult,
  LOST_IN_NOTES,
  RECORDED_ON,
  type UndoImportResult,
} from '#shared/notesImport.ts'
import { countOf } from '../../data/countOf.ts'
import { shortDay } from '../../data/shortDay.ts'

/** What the import of lyrics from Notes says, and in which groups it lists them. */

const foundThose = (count: number, noun: string) =>
  `Found ${countOf(count, noun)} that ${count === 1 ? 'looks' : 'look'} like lyrics.`

export const foundLine = (count: number) =>
  count === 0 ? 'No notes look like lyrics.' : foundThose(count, 'note')

export const newLyricNotesLine = (count: number) => foundThose(count, 'new note')

export const importButtonLabel = (ticked: number, step: number) =>
  ticked > step ? `Import ${ticked} (in steps of ${step})` : `Import ${ticked}`

export const importDoneLine = (done: number, wanted: number, { stopped = false } = {}) =>
  stopped
    ? `Imported ${done} of ${wanted}; the rest are still in the list.`
    : `Imported ${countOf(done, 'note')} as text-only tracks. Undo import removes them.`

export type SkipReason = ImportResult['skipped'][number]['reason']

/** Why notes that were chosen became no tracks; null when all did. */
export function skippedLine(reasons: readonly SkipReason[]) {
  const countThose = (reason: SkipReason) => reasons.filter((other) => other === reason).length
  const parts = [
    { count: countThose('already_imported'), why: 'imported already' },
    { count: countThose('no_words'), why: 'without words below the title' },
    { count: countThose('not_found'), why: 'no longer in Notes' },
  ].filter(({ count }) => count > 0)
  return parts.length ? `Left out: ${parts.map(({ count, why }) => `${count} ${why}`).join(', ')}.` : null
}

/** What Undo says of an import after its name. It fails where everything stayed. */
export function keptWords({ removed, kept }: UndoImportResult) {
  if (kept.length === 0) return ''
  if (removed.length === 0) throw new Error('what it brought has changed since, and stays.')
  return ` but for ${countOf(kept.length, 'track')} changed since`
}

export const undoneLine = (removed: number, kept: number) =>
  `Removed ${removed} imported tracks${kept > 0 ? `; kept ${kept}` : ''}.`

export const batchLine = ({ count, createdAt, undoneAt }: ImportBatchSummary) =>
  `Imported ${count} on ${shortDay(createdAt)}${undoneAt ? ' · undone' : ''}`

const changedLine = (changed: number, total: number) =>
  `${changed} of these ${countOf(total, 'track')} ${changed === 1 ? 'has' : 'have'} changed since the import.`

/** What to know before an import is taken back. Nobody can import again what Notes no longer holds. */
export const undoWarning = ({ changed }: ImportBatchChanges) =>
  changed.some(({ changes }) => LOST_IN_NOTES.some((change) => changes.includes(change)))
    ? 'This can’t be undone.'
    : 'This can’t be undone. You can import them again from Notes, which this never changed.'

/**
 * What is asked before an import is taken back. `removeAll` takes the user's own changes along, and asks once more; no answer
 * takes a track that was recorded on.
 */
export function undoQuestion({ unchanged, changed }: ImportBatchChanges, isSure: boolean) {
  const total = unchanged.length + changed.length
  const removable = changed.filter(({ changes }) => !changes.includes(RECORDED_ON)).length
  if (changed.length === 0) {
    return {
      title: `Remove the ${total} tracks this import made?`,
      removeAll: null,
      removeUnchanged: `Remove ${total}`,
    }
  }
  if (isSure) {
    return {
      title: `Remove ${removable} tracks with your changes?`,
      removeAll: `Remove all ${unchanged.length + removable}`,
      removeUnchanged: null,
    }
  }
  return {
    title: changedLine(changed.length, total),
    removeAll: removable > 0 ? `Remove all ${total}` : null,
    removeUnchanged: `Keep these ${changed.length}`,
  }
}

/** The first so many, under what they have in common. */
export function candidateGroups(candidates: readonly ImportCandidate[], shown: number, isAll: boolean) {
  const groups = [
    {
      label: null,
      has: ({ removedBefore, verdict }: ImportCandidate) => !removedBefore && verdict === 'lyrics',
    },
    {
      label: isAll ? 'Not sure, or not lyrics' : 'Not sure',
      has: ({ removedBefore, verdict }: ImportCandidate) => !removedBefore && verdict !== 'lyrics',
    },
    { label: 'Removed before', has: ({ removedBefore }: ImportCandidate) => removedBefore },
  ]
  let left = shown
  return groups.flatMap(({ label, has }) => {
    const rows = candidates.filter(has).slice(0, left)
    left -= rows.length
    return rows.length ? [{ label, rows }] : []
  })
}
