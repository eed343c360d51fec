import { resolveSuggestedTitle, type TitleSuggestionRow } from '../shared/displayTitle.ts'
import { titleOps, titleRevertOp } from '../shared/opBuilders.ts'
import { isSnippetId } from '../shared/sourceIds.ts'
import type { ReadableIndex, WritableIndex } from './access.ts'
import { recordsByIds } from './byIds.ts'
import { dropOpsAfter, enqueueOutboxOps } from './outbox.ts'
import { getRecordingState } from './recordingState.ts'
import { selectList, upsertSql } from './recordSql.ts'
import { withTransaction } from './transaction.ts'

/** The column `machine_title` is no field: it keeps what the machine last called a recording that the user renamed. */
const COLUMNS = {
  sourceId: 'source_id',
  originalTitle: 'original_title',
  suggestedTitle: 'suggested_title',
  transcript: 'transcript',
  sampleStartSeconds: 'sample_start_seconds',
  sampleSeconds: 'sample_seconds',
  transcribeBackend: 'transcribe_backend',
  transcribeModel: 'transcribe_model',
  llmProvider: 'llm_provider',
  llmModel: 'llm_model',
  latencyMs: 'latency_ms',
  estimatedCostUsd: 'estimated_cost_usd',
  suggestedAt: 'suggested_at',
  status: 'status',
  error: 'error',
  userEdited: 'user_edited',
} as const satisfies Record<keyof TitleSuggestionRow, string>

/** The titles of the recordings that have a row; the others were never titled. */
export const getTitleSuggestionsByIds = (index: ReadableIndex, sourceIds: readonly string[]) =>
  recordsByIds(
    index,
    `SELECT ${selectList(COLUMNS)} FROM title_suggestions WHERE source_id IN ($ids)`,
    sourceIds,
    (row: Omit<TitleSuggestionRow, 'userEdited'> & { userEdited: number | null }): TitleSuggestionRow => ({
      ...row,
      userEdited: row.userEdited === 1,
    }),
  )

export const getTitleSuggestion = (index: ReadableIndex, sourceId: string) =>
  getTitleSuggestionsByIds(index, [sourceId]).get(sourceId) ?? null

const storeTitle = (index: WritableIndex, row: TitleSuggestionRow) =>
  index.prepare(upsertSql('title_suggestions', COLUMNS)).run({ ...row, userEdited: row.userEdited ? 1 : 0 })

export const isUserTitle = (row: TitleSuggestionRow | null) =>
  row?.userEdited === true && row.status === 'ready'

/** Even a forced write has to bring a title to replace the user's own. */
const userTitleStays = (
  stored: TitleSuggestionRow | null,
  incoming: Pick<TitleSuggestionRow, 'status' | 'suggestedTitle'>,
  force: boolean,
) => isUserTitle(stored) && (!force || resolveSuggestedTitle(incoming) === null)

export type MachineTitle = Omit<TitleSuggestionRow, 'userEdited' | 'suggestedAt'> & {
  suggestedAt?: string | undefined
}

/**
 * Stores what the machine made of a recording. The user's title stays, unless the caller forces a new one. A deleted
 * recording gets none: it stays hidden only while its name is the one it was deleted under.
 */
export function upsertTitleSuggestion(
  index: WritableIndex,
  suggestion: MachineTitle,
  { force = false }: { force?: boolean | undefined } = {},
) {
  const { sourceId } = suggestion
  withTransaction(index, () => {
    if (getRecordingState(index, sourceId) === 'deleted') return
    const stored = getTitleSuggestion(index, sourceId)
    if (userTitleStays(stored, suggestion, force)) return
    const row = {
      ...suggestion,
      suggestedAt: suggestion.suggestedAt ?? new Date().toISOString(),
      userEdited: false,
    }
    storeTitle(index, row)
    index
      .prepare('UPDATE title_suggestions SET machine_title = suggested_title WHERE source_id = ?')
      .run(sourceId)
    const ops = titleOps(sourceId, row)
    // Also when it reads the same: devices would hold the next machine title back for the one the user typed.
    if (isUserTitle(stored)) enqueueOutboxOps(index, [titleRevertOp(sourceId), ...ops])
    else if (row.suggestedTitle !== stored?.suggestedTitle) enqueueOutboxOps(index, ops)
  })
}

/** What a clip is called at first is no name that it came with: it only says what the clip was cut from. */
const hasStopgapName = ({ sourceId, status }: TitleSuggestionRow) =>
  isSnippetId(sourceId) && status === 'skipped_semantic'

/** A failure says nothing against the title that a recording has, nor against the name that it came with. */
export const upsertFailedTitle = (index: WritableIndex, failure: MachineTitle) =>
  withTransaction(index, () => {
    const stored = getTitleSuggestion(index, failure.sourceId)
    if (!stored || stored.status === 'failed' || hasStopgapName(stored)) upsertTitleSuggestion(index, failure)
  })

/** For a clip that can't be named yet: what it's called at first would count as its title, and nobody would try again. */
export const forgetStopgapName = (index: WritableIndex, sourceId: string) =>
  withTransaction(index, () => {
    const stored = getTitleSuggestion(index, sourceId)
    if (stored && hasStopgapName(stored)) clearTitleSuggestion(index, sourceId)
  })

export type TitledWords = Pick<
  TitleSuggestionRow,
  'transcript' | 'sampleStartSeconds' | 'sampleSeconds' | 'transcribeBackend' | 'transcribeModel'
>

/** The recording was heard again, and its title stays. */
export function updateTitledWords(index: WritableIndex, sourceId: string, words: TitledWords) {
  index
    .prepare(
      `UPDATE title_suggestions
          SET transcript = @transcript, sample_start_seconds = @sampleStartSeconds, sample_seconds = @sampleSeconds,
              transcribe_backend = @transcribeBackend, transcribe_model = @transcribeModel
        WHERE source_id = @sourceId`,
    )
    .run({ sourceId, ...words })
}

export type SyncedWriteResult = 'written' | 'skipped-local-edit' | 'skipped-newer-local'

/**
 * Whether this Mac's machine did its work after the peer's. A row that sync wrote carries the peer's own time, so it
 * keeps taking what comes later.
 */
export const isNewerLocalMachineWrite = (localAt: string | null, syncedAt: string | null) =>
  Date.parse(localAt ?? '') > Date.parse(syncedAt ?? '')

/** Stores a title as the devices agreed on it. Nothing is queued: the peers know it. */
export const upsertSyncedTitleSuggestion = (
  index: WritableIndex,
  row: TitleSuggestionRow,
  { force = false }: { force?: boolean | undefined } = {},
) =>
  withTransaction(index, (): SyncedWriteResult => {
    const stored = getTitleSuggestion(index, row.sourceId)
    if (userTitleStays(stored, row, force)) return 'skipped-local-edit'
    const bothMachine = stored?.status === 'ready' && !row.userEdited
    if (!force && bothMachine && isNewerLocalMachineWrite(stored.suggestedAt, row.suggestedAt))
      return 'skipped-newer-local'
    // A title that was typed elsewhere comes without, and the recording would count as never listened to.
    storeTitle(index, { ...row, transcript: row.transcript ?? stored?.transcript ?? null })
    return 'written'
  })

/** The recording has no title again, and may get one from a machine. */
export function clearTitleSuggestion(index: WritableIndex, sourceId: string) {
  index.prepare('DELETE FROM title_suggestions WHERE source_id = ?').run(sourceId)
}

/** The user names a recording. `sourceTitle` is what its source calls it, kept when this is its first title. */
export function updateUserTitle(
  index: WritableIndex,
  sourceId: string,
  title: string,
  sourceTitle: string | null = null,
) {
  const suggestedTitle = title.trim()
  if (!suggestedTitle) throw new Error('Title must be non-empty')
  return withTransaction(index, () => {
    const before = getTitleSuggestion(index, sourceId)
    index
      .prepare(
        'UPDATE title_suggestions SET machine_title = suggested_title WHERE source_id = ? AND user_edited = 0',
      )
      .run(sourceId)
    storeTitle(index, {
      sourceId,
      originalTitle: sourceTitle,
      transcript: null,
      sampleStartSeconds: 0,
      sampleSeconds: 0,
      transcribeBackend: 'user',
      transcribeModel: 'manual',
      llmProvider: 'user',
      llmModel: null,
      latencyMs: 0,
      estimatedCostUsd: 0,
      ...before,
      suggestedTitle,
      suggestedAt: new Date().toISOString(),
      status: 'ready',
      error: null,
      userEdited: true,
    })
    const stored = getTitleSuggestion(index, sourceId)
    if (!stored) throw new Error('Failed to persist title')
    if (suggestedTitle !== before?.suggestedTitle) enqueueOutboxOps(index, titleOps(sourceId, stored))
    return stored
  })
}

/**
 * The user takes their title back, and what a machine called the recording before stands again. Where none did, there's no
 * row, so that one may; but a recording that was listened to and came with a name keeps that, as it did before. `lastOp` is
 * the latest from before they typed one over that: what nobody was told yet, nobody will be.
 */
export const withdrawUserTitle = (
  index: WritableIndex,
  sourceId: string,
  { cameWithName = false, lastOp }: { cameWithName?: boolean; lastOp?: number | undefined } = {},
) =>
  withTransaction(index, () => {
    const stored = getTitleSuggestion(index, sourceId)
    // A deleted one would come back under another name.
    if (!stored || !isUserTitle(stored) || getRecordingState(index, sourceId) === 'deleted') return stored
    const machineTitle = index
      .prepare<[string], string | null>('SELECT machine_title FROM title_suggestions WHERE source_id = ?')
      .pluck()
      .get(sourceId)
    const before = { ...stored, suggestedAt: new Date().toISOString(), userEdited: false }
    let row: TitleSuggestionRow | null = null
    if (machineTitle) row = { ...before, suggestedTitle: machineTitle }
    else if (cameWithName && stored.transcript !== null) {
      row = { ...before, suggestedTitle: null, status: 'skipped_semantic' }
    }
    if (row) storeTitle(index, row)
    else clearTitleSuggestion(index, sourceId)
    // A revert also takes away what was typed elsewhere and has yet to arrive here.
    if (lastOp === undefined || !dropOpsAfter(index, lastOp, sourceId, 'title.set')) {
      enqueueOutboxOps(index, [titleRevertOp(sourceId), ...titleOps(sourceId, row)])
    }
    return row
  })
