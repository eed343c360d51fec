import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { isVisibleMerged, type MergedRecording } from '../src/container/mergedRecording.ts'
import { toApiRecording } from '../src/library/apiRecording.ts'
import { mergedToRecord } from '../src/library/sources/containerSource.ts'
import { isRecord } from '../src/shared/isRecord.ts'
import { parseSyncOps } from '../src/shared/syncOp.ts'
import { categoryTagsOf, tagsToTriageState, userTagsOf } from '../src/shared/tags.ts'
import { mergedToRows } from '../src/sync/mergedToRows.ts'

/**
 * The phone app keeps the same files and must come to the same records. Another copy of them can be tried through the
 * variable.
 */
export function fixturesDir() {
  const chosen = process.env.PELLUCRANE_SYNC_FIXTURES?.trim()
  if (chosen && !existsSync(chosen))
    throw new Error(`PELLUCRANE_SYNC_FIXTURES set but directory missing: ${chosen}`)
  return chosen || fileURLToPath(new URL('./sync-fixtures', import.meta.url))
}

/** A folder without any is a mistake: every check of them would pass. */
export function listFixturePaths(folder = fixturesDir()) {
  const names = readdirSync(folder).filter((name) => name.endsWith('.json'))
  if (names.length === 0) throw new Error(`No fixture JSON files in ${folder}`)
  return names.sort().map((name) => join(folder, name))
}

/** Beside the folder, in which every file is a fixture. */
const MANIFEST = fileURLToPath(new URL('./sync-fixtures.json', import.meta.url))

/** The names of all fixtures there have to be: a copy that lacks one would pass its checks, too. */
export function readFixturesManifest(file = MANIFEST) {
  const { fixtures } = JSON.parse(readFileSync(file, 'utf8'))
  if (!Array.isArray(fixtures)) throw new Error(`${file} has no "fixtures" array`)
  return fixtures.filter((name) => typeof name === 'string').sort()
}

/** What a recording is like that a fixture says nothing else of. */
const DEFAULTS = {
  title: null as string | null,
  originalTitle: null as string | null,
  suggestedTitle: null as string | null,
  category: 'Uncategorized',
  categorySource: 'machine',
  rating: null as number | null,
  note: '',
  reviewed: false,
  tags: [] as readonly string[],
  userTags: [] as readonly string[],
  categoryTags: [] as readonly string[],
  transcriptText: null as string | null,
  durationSeconds: null as number | null,
  recordedAt: null as string | null,
  fileSizeBytes: null as number | null,
  state: 'active',
  triage: 'backlog',
  hasCreated: true,
  visible: true,
  sourceAvailable: true,
}

type ExpectedRecording = typeof DEFAULTS & { id: string }

/** What is missing, or of another kind than its default, is as by default. Only null goes for anything. */
export function normalizeExpected(raw: unknown): ExpectedRecording {
  if (!isRecord(raw) || typeof raw.id !== 'string') throw new Error('ExpectedRecording.id is required')
  const kindOf = (value: unknown) => (Array.isArray(value) ? 'array' : typeof value)
  const given = Object.entries(DEFAULTS).filter(
    ([field, usual]) => field in raw && (usual === null || kindOf(raw[field]) === kindOf(usual)),
  )
  return { ...DEFAULTS, id: raw.id, ...Object.fromEntries(given.map(([field]) => [field, raw[field]])) }
}

export function loadFixtureFile(path: string) {
  const { name, description, protocolVersion, ops, expected, checkpointAt, thenOps } = JSON.parse(
    readFileSync(path, 'utf8'),
  )
  return {
    name,
    description,
    protocolVersion,
    ops: parseSyncOps(ops),
    expected: (expected as unknown[]).map(normalizeExpected),
    checkpointAt: (checkpointAt ?? null) as { deviceId: string; throughSeq: number } | null,
    thenOps: thenOps ? parseSyncOps(thenOps) : null,
  }
}

/** A merged recording as the window would show it, so that titles and categories are settled by the app's own rules. */
export function projectRecording(merged: MergedRecording): ExpectedRecording {
  const rows = mergedToRows(merged)
  const { id, title, originalTitle, suggestedTitle, category, categorySource, ...shown } = toApiRecording(
    mergedToRecord(merged, null),
    rows,
  )
  const tags = shown.tags
  return {
    id,
    title,
    originalTitle,
    suggestedTitle,
    category,
    categorySource,
    rating: shown.rating,
    note: shown.note,
    reviewed: shown.reviewed,
    tags,
    userTags: userTagsOf(tags),
    categoryTags: categoryTagsOf(tags),
    transcriptText: shown.transcript?.text ?? null,
    durationSeconds: shown.durationSeconds,
    recordedAt: shown.recordedAt,
    fileSizeBytes: shown.fileSizeBytes,
    state: merged.state.value,
    triage: tagsToTriageState(tags),
    hasCreated: merged.hasCreated,
    visible: isVisibleMerged(merged),
    sourceAvailable: merged.sourceAvailable.value,
  }
}
