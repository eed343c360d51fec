/*
 * Reads and changes how recordings are labelled, in the table `recording_labels`. What the user
 * changes goes through `setRecordingLabels`: each patch is merged into the stored labels or the
 * defaults, the difference is queued as ops for other devices, and the whole row is written, all
 * in one transaction. Tags that follow from an analysis go through `syncCategoryTags` instead,
 * which writes only the tags and their time. Reading is lenient: tags, ratings, notes and trims
 * that make no sense come out empty.
 */
import { UNCATEGORIZED } from '../shared/categories.ts'
import { labelChangeOps } from '../shared/opBuilders.ts'
import { deriveCategoryTags, mergeCategoryTags } from '../shared/tags.ts'
import type { ReadableIndex, WritableIndex } from './access.ts'
import { recordsByIds } from './byIds.ts'
import { parseComponents } from './components.ts'
import { jsonStrings } from './json.ts'
import { enqueueOutboxOps } from './outbox.ts'
import { selectList, upsertSql } from './recordSql.ts'
import { withTransaction } from './transaction.ts'

/** How the user sorted a recording. */
export interface RecordingLabels {
  category: string
  /** The user's own tags, the triage tags, "Mined", and after them the tags of what was heard. */
  tags: readonly string[]
  reviewed: boolean
  rating: number | null
  note: string
  trimStartSeconds: number | null
  trimEndSeconds: number | null
}

/** What isn't given stays as it is; null clears only the rating and the trims. */
export interface RecordingLabelsPatch {
  sourceId: string
  category?: string | null | undefined
  tags?: readonly string[] | null | undefined
  reviewed?: boolean | null | undefined
  rating?: number | null | undefined
  note?: string | null | undefined
  trimStartSeconds?: number | null | undefined
  trimEndSeconds?: number | null | undefined
}

export const DEFAULT_RECORDING_LABELS: Readonly<RecordingLabels> = {
  category: UNCATEGORIZED,
  tags: [],
  reviewed: false,
  rating: null,
  note: '',
  trimStartSeconds: null,
  trimEndSeconds: null,
}

/**
 * A row as SQLite gives it, with the tags as JSON text and `reviewed` as 0 or 1. The `unknown`
 * fields are checked in `labelsOf`, since a SQLite column can hold a value of another type than it
 * declares.
 */
interface LabelsRow {
  sourceId: string
  category: string
  tagsJson: string | null
  reviewed: number
  rating: unknown
  note: unknown
  trimStartSeconds: unknown
  trimEndSeconds: unknown
}

/**
 * The query and the upsert are both built from this map, so they can't drift apart. `satisfies`
 * makes a field of `LabelsRow` without a column a compile error.
 */
const COLUMNS = {
  sourceId: 'source_id',
  category: 'category',
  tagsJson: 'tags_json',
  reviewed: 'reviewed',
  rating: 'rating',
  note: 'note',
  trimStartSeconds: 'trim_start_seconds',
  trimEndSeconds: 'trim_end_seconds',
} as const satisfies Record<keyof LabelsRow, string>

/**
 * SQLite can hold infinity, which is a number to `typeof`, so finiteness is checked too.
 */
const finiteOrNull = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : null)

/**
 * A rating has to be whole, so 3.5 reads as null, while a trim of 1.5 stands.
 */
const labelsOf = (row: LabelsRow): RecordingLabels => ({
  category: row.category,
  tags: jsonStrings(row.tagsJson),
  reviewed: row.reviewed === 1,
  rating: Number.isInteger(row.rating) ? finiteOrNull(row.rating) : null,
  note: typeof row.note === 'string' ? row.note : '',
  trimStartSeconds: finiteOrNull(row.trimStartSeconds),
  trimEndSeconds: finiteOrNull(row.trimEndSeconds),
})

/** The labels of the recordings that have any; the others have `DEFAULT_RECORDING_LABELS`. */
export const getRecordingLabelsByIds = (index: ReadableIndex, sourceIds: readonly string[]) =>
  recordsByIds(
    index,
    `SELECT ${selectList(COLUMNS)} FROM recording_labels WHERE source_id IN ($ids)`,
    sourceIds,
    labelsOf,
  )

/** When the labels of each recording last changed. */
export const getLabelTimesByIds = (index: ReadableIndex, sourceIds: readonly string[]) =>
  recordsByIds(
    index,
    'SELECT source_id AS sourceId, updated_at AS updatedAt FROM recording_labels WHERE source_id IN ($ids)',
    sourceIds,
    ({ updatedAt }: { sourceId: string; updatedAt: string }) => updatedAt,
  )

/**
 * Tells null from undefined, which `??` can't: with 7 stored, undefined gives 7 and null gives
 * null. Fields that null may clear need this.
 */
const given = <T>(value: T | undefined, stored: T) => (value === undefined ? stored : value)

/**
 * Patches are applied in order, and one that fails takes back the rows and ops of all the others.
 */
export function setRecordingLabels(index: WritableIndex, patches: readonly RecordingLabelsPatch[]) {
  if (!patches.length) return
  withTransaction(index, () => {
    const updatedAt = new Date().toISOString()
    const write = index.prepare(upsertSql('recording_labels', { ...COLUMNS, updatedAt: 'updated_at' }))
    for (const patch of patches) {
      const { sourceId } = patch
      // Read anew for each patch, so a second patch for the same recording builds on the first
      // instead of undoing it.
      const before = getRecordingLabelsByIds(index, [sourceId]).get(sourceId) ?? DEFAULT_RECORDING_LABELS
      const after: RecordingLabels = {
        category: patch.category ?? before.category,
        tags: patch.tags ?? before.tags,
        reviewed: patch.reviewed ?? before.reviewed,
        rating: given(patch.rating, before.rating),
        note: patch.note ?? before.note,
        trimStartSeconds: given(patch.trimStartSeconds, before.trimStartSeconds),
        trimEndSeconds: given(patch.trimEndSeconds, before.trimEndSeconds),
      }
      // Must see the labels from before the write. In the same transaction, an op can't stay
      // queued for a change that was never stored.
      enqueueOutboxOps(index, labelChangeOps(sourceId, { before, after }))
      const { tags, reviewed, ...rest } = after
      // The row is written whole, so a first label also stores the defaults of the fields that
      // weren't given.
      write.run({
        ...rest,
        sourceId,
        tagsJson: JSON.stringify(tags),
        reviewed: reviewed ? 1 : 0,
        updatedAt,
      })
    }
  })
}

/**
 * Puts the tags of what was heard behind the recording's other tags. They never travel, so nothing is queued.
 * Upgrades run this on older tables: it may name only columns that were there from the start.
 */
export function syncCategoryTags(index: WritableIndex, sourceId: string) {
  // `upsertTranscript` calls this within its own transaction, so the tags stand or fall with the
  // words stored there.
  withTransaction(index, () => {
    // Without a `ready` analysis this is undefined and reads as no components, so tags derived
    // earlier are taken away.
    const evidence = index
      .prepare<[string], string>(
        "SELECT evidence_json FROM analysis WHERE source_id = ? AND status = 'ready'",
      )
      .pluck()
      .get(sourceId)
    // Undefined for a recording without labels, which then counts as one with an empty list.
    const storedJson = index
      .prepare<[string], string>('SELECT tags_json FROM recording_labels WHERE source_id = ?')
      .pluck()
      .get(sourceId)
    const stored = jsonStrings(storedJson)
    const tags = mergeCategoryTags(
      stored,
      deriveCategoryTags({ components: parseComponents(evidence ?? null) }),
    )
    // Nothing is written when the list is the same in the same order. That keeps `updated_at` at
    // the last real change, and a recording with neither labels nor derived tags gets no row.
    if (tags.length === stored.length && tags.every((tag, at) => tag === stored[at])) return
    // The table's own defaults are those of a recording without labels.
    index
      .prepare(
        `INSERT INTO recording_labels (source_id, tags_json, updated_at) VALUES (?, ?, ?)
         ON CONFLICT (source_id) DO UPDATE SET tags_json = excluded.tags_json, updated_at = excluded.updated_at`,
      )
      .run(sourceId, JSON.stringify(tags), new Date().toISOString())
  })
}
