import type { RecordingLabels, RecordingLabelsPatch } from '../database/labels.ts'
import { isRecord } from '../shared/isRecord.ts'
import { isTextList } from '../shared/isTextList.ts'
import { tagsAfterEdit } from '../shared/tags.ts'
import { normalizeTrimMarkers } from '../shared/trimWindow.ts'

/** What a page sends to change the labels of one recording; nothing but the id is checked yet. */
export type LabelItem = Record<string, unknown> & { id: string }

/** What an edit is laid over. */
interface StoredFacts {
  durationSeconds: number | null
  labels: Readonly<RecordingLabels>
}

type Rule = readonly [accepts: (value: unknown) => boolean, wanted: string]

const SECONDS: Rule = [(value) => value === null || Number.isFinite(value), 'a number or null']

/** In the order in which faults are told. */
const RULES: Record<keyof RecordingLabels, Rule> = {
  category: [(value) => typeof value === 'string' && value.trim() !== '', 'a non-empty string'],
  tags: [isTextList, 'an array of strings'],
  reviewed: [(value) => typeof value === 'boolean', 'a boolean'],
  rating: [
    (value) => value === null || (Number.isInteger(value) && Number(value) >= 0 && Number(value) <= 10),
    'an integer 0-10 or null',
  ],
  note: [(value) => typeof value === 'string', 'a string'],
  trimStartSeconds: SECONDS,
  trimEndSeconds: SECONDS,
}

export const labelItemsIn = (items: unknown): LabelItem[] =>
  Array.isArray(items)
    ? items.filter((item): item is LabelItem => isRecord(item) && typeof item.id === 'string' && !!item.id)
    : []

export const hasTrim = (item: LabelItem) => 'trimStartSeconds' in item || 'trimEndSeconds' in item

/**
 * The changes to store, or the first fault in what was sent. Tags replace the stored ones, except what changed there since
 * the page saw them as its `knownTags` say.
 */
export function labelPatches(items: readonly LabelItem[], factsOf: (id: string) => StoredFacts) {
  const patches: RecordingLabelsPatch[] = []
  for (const item of items) {
    const given = Object.entries(RULES).filter(([field]) => field in item)
    const fault = given.find(([field, [accepts]]) => !accepts(item[field]))
    if (fault) return { ok: false, error: `${fault[0]} must be ${fault[1][1]}` } as const
    const labels: Partial<RecordingLabels> = Object.fromEntries(given.map(([field]) => [field, item[field]]))
    if (labels.tags && isTextList(item.knownTags)) {
      labels.tags = tagsAfterEdit(factsOf(item.id).labels.tags, item.knownTags, labels.tags)
    }
    if (hasTrim(item)) {
      const { durationSeconds, labels: stored } = factsOf(item.id)
      const { trimStartSeconds, trimEndSeconds } = { ...stored, ...labels }
      const trim = normalizeTrimMarkers(durationSeconds, trimStartSeconds, trimEndSeconds)
      if (!trim.ok) return trim
      labels.trimStartSeconds = trim.trimStartSeconds
      labels.trimEndSeconds = trim.trimEndSeconds
    }
    patches.push({ ...labels, sourceId: item.id })
  }
  return { ok: true, patches } as const
}
