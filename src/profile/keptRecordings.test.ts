import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Database } from 'better-sqlite3'
import { beforeEach, expect, test } from 'vitest'
import { fillEveryColumn, tablesOf } from '../../test/oldIndex.ts'
import {
  buildLibrarySnapshot,
  readLibrarySnapshot,
  writeLibrarySnapshot,
} from '../container/librarySnapshot.ts'
import { newMergedRecording } from '../container/mergedRecording.ts'
import { columnsOf } from '../database/columns.ts'
import { listNoteImportBatches, listNoteImportStates, storeNoteImport } from '../database/noteImports.ts'
import { withoutOutboxEmission } from '../database/outbox.ts'
import { getRecordingState, setRecordingState } from '../database/recordingState.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { getTranscript, getTranscriptsByIds } from '../database/transcripts.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { withIndex } from '../database/withIndex.ts'
import {
  CONTAINER_LIBRARY_SNAPSHOT_PATH,
  WORKBENCH_HOME,
  WORKBENCH_INDEX_DB_PATH,
} from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { adoptNotes } from '../takes/adoptNotes.ts'
import { joinFamilies } from '../takes/families.ts'
import { writeTakeSidecar } from '../takes/sidecar.ts'
import { restoreSnapshot } from './restore.ts'
import { saveSnapshot } from './snapshots.ts'

const TAKES = join(WORKBENCH_HOME, 'takes')

beforeEach(() => {
  removeFolder(WORKBENCH_HOME)
  mkdirSync(TAKES, { recursive: true })
})

const titlesOf = (...ids: string[]) =>
  withIndex((index) => ids.map((id) => getTitleSuggestion(index, id)?.suggestedTitle))

const call = (title: string, ...ids: string[]) =>
  withoutOutboxEmission(() =>
    withIndex((index) => {
      for (const id of ids) updateUserTitle(index, id, title)
    }),
  )

/** What belongs to groups, to names in Voice Memos and to benchmarks goes back with those. */
const NOT_A_TRACKS_OWN = ['deleted_names', 'song_group_members', 'title_inference']

const tracksTables = (index: Database) =>
  tablesOf(index).filter(
    (table) =>
      !NOT_A_TRACKS_OWN.includes(table) && columnsOf(index, table).some(({ name }) => name === 'source_id'),
  )

/** All that the index says of a track, apart from where it stands there. */
const allOf = (sourceId: string) =>
  withIndex((index) =>
    tracksTables(index).map((table) => {
      const rows = index.prepare<[string], object>(`SELECT * FROM ${table} WHERE source_id = ?`).all(sourceId)
      return [table, rows.map((row) => ({ ...row, id: null }))]
    }),
  )

test('what was recorded since keeps all it has, here and on the phone, and the rest goes back', async () => {
  call('Tuesday', 'memo', 'take:1')
  writeFileSync(join(TAKES, 'take-1.m4a'), '')
  const { id } = await saveSnapshot()
  call('Friday', 'memo', 'take:1', 'phone:4')
  writeFileSync(join(TAKES, 'take-2.m4a'), '')
  withIndex((index) => {
    index.pragma('foreign_keys = OFF')
    fillEveryColumn(index)
    for (const table of tracksTables(index)) {
      index.exec(`UPDATE ${table} SET source_id = 'take:2' WHERE source_id = 'source_id'`)
    }
    // Its sound is in the Trash.
    setRecordingState(index, 'take:3', 'deleted')
  })
  const stamp = { timestampMs: 1, deviceId: 'mac:1', seq: 1 }
  const merged = [
    { ...newMergedRecording('take:2'), note: { value: 'In D', stamp, rank: 0 as const } },
    { ...newMergedRecording('take:3'), state: { value: 'deleted', stamp, rank: 0 as const } },
    newMergedRecording('phone:4'),
    newMergedRecording('memo'),
  ].map((record) => ({ ...record, hasCreated: true }))
  const summary = { protocolVersion: 1, devices: [], opsTotal: 0, gaps: [], malformed: [] }
  writeLibrarySnapshot(
    CONTAINER_LIBRARY_SNAPSHOT_PATH,
    buildLibrarySnapshot({ root: '/container', syncDeviceId: null, summary, merged }),
  )
  const since = ['take:2', 'take:3', 'phone:4']
  const before = since.map(allOf)

  await restoreSnapshot(id)
  expect(since.map(allOf)).toEqual(before)
  // Until a sync pass tells more, the phone's recordings are listed from here.
  const listed = readLibrarySnapshot(CONTAINER_LIBRARY_SNAPSHOT_PATH)?.records
  expect(listed?.map(({ sourceId }) => sourceId)).toEqual(since)
  expect(titlesOf('memo', 'take:1')).toEqual(['Tuesday', 'Tuesday'])
  expect(withIndex((index) => listNoteImportBatches(index, 1))).toMatchObject([{ live: 1 }])
})

test('a take that the snapshot knows as deleted, but whose sound is here again, stays in the library', async () => {
  call('Tuesday', 'take:1')
  withIndex((index) => setRecordingState(index, 'take:1', 'deleted'))
  const { id } = await saveSnapshot()
  withIndex((index) => index.exec('DELETE FROM recording_state'))
  call('Friday', 'take:1')
  writeFileSync(join(TAKES, 'take-1.m4a'), '')
  await restoreSnapshot(id)
  expect(withIndex((index) => getRecordingState(index, 'take:1'))).toBe('active')
  expect(titlesOf('take:1')).toEqual(['Friday'])
})

test('a take whose number the snapshot gave to another gets a new one, and a name to match', async () => {
  const record = async (sourceId: string) => {
    const take = { parentSourceId: 'memo', recordedAt: '2026-01-01', inputName: null }
    writeTakeSidecar(TAKES, sourceId, { ...take, sampleRate: 48_000, channels: 1, durationSeconds: 1 })
    writeFileSync(join(TAKES, `${sourceId.replace(':', '-')}.m4a`), '')
    await withIndex((index) => joinFamilies(index, TAKES, async () => 'Harbour'))
  }
  await record('take:1')
  const { id } = await saveSnapshot()
  // As after going back to an even older snapshot, which knew no take.
  withIndex((index) => index.exec('DELETE FROM takes'))
  removeFolder(TAKES)
  mkdirSync(TAKES)
  await record('take:2')
  expect(titlesOf('take:2')).toEqual(['Harbour — Take 2'])

  await restoreSnapshot(id)
  await withIndex((index) => joinFamilies(index, TAKES, async () => 'Harbour'))
  expect(titlesOf('take:1', 'take:2')).toEqual(['Harbour — Take 2', 'Harbour — Take 3'])
})

test('a note that was imported since is not offered again, nor one that the snapshot has a track of', async () => {
  const remember = (noteId: string, sourceId: string, state: 'live' | 'removed') =>
    withIndex((index) => {
      const imported = { importedHash: '', importedTitle: '', importedAt: '2026-01-01' }
      storeNoteImport(index, { noteId, sourceId, state, batchId: 'batch', ...imported })
      writeFileSync(join(TAKES, `${sourceId.replace(':', '-')}.meta.json`), '{}')
    })
  remember('taken back by then', 'note:1', 'removed')
  remember('imported by then', 'note:2', 'live')
  const { id } = await saveSnapshot()
  remember('taken back by then', 'note:3', 'live')
  remember('imported by then', 'note:4', 'removed')
  remember('imported since', 'note:5', 'live')
  await restoreSnapshot(id)
  expect(withIndex((index) => [...listNoteImportStates(index)].sort())).toEqual([
    ['imported by then', 'live'],
    ['imported since', 'live'],
    ['taken back by then', 'live'],
  ])
})

test('an import that was taken back is so again once the restore that brought it back is undone', async () => {
  const sidecar = join(TAKES, 'note-1.meta.json')
  call('Tuesday', 'note:1')
  writeFileSync(sidecar, '{}')
  const { id } = await saveSnapshot()
  withIndex((index) => setRecordingState(index, 'note:1', 'deleted'))
  rmSync(sidecar)
  const state = () => withIndex((index) => getRecordingState(index, 'note:1'))
  const { before } = await restoreSnapshot(id)
  expect(state()).toBe('active')
  await restoreSnapshot(before.id)
  expect(state()).toBe('deleted')
})

test.each([
  ['a verse', { t: 0, text: 'High wind' }],
  ['chords', { t: 0, text: 'Low tide', chords: 'Am' }],
  ['chords alone', { t: 0, text: '', chords: 'Am' }],
])(
  'a track that a restore brought back keeps %s written on it since, when that is undone',
  async (_, line) => {
    const segments = () => withIndex((index) => getTranscript(index, 'note:1')?.segments)
    const write = (...lines: (typeof line)[]) =>
      withIndex((index) => updateUserTranscript(index, 'note:1', lines, { speechKindIfNew: 'lyrics' }))
    write({ t: 0, text: 'Low tide' })
    const sidecar = {
      parentSourceId: null,
      recordedAt: '2026-01-01',
      inputName: null,
      sampleRate: 0,
      channels: 0,
      durationSeconds: 0,
    }
    writeTakeSidecar(TAKES, 'note:1', sidecar)
    const { id } = await saveSnapshot()

    writeTakeSidecar(TAKES, 'rec:1', { ...sidecar, fromNote: 'note:1' })
    writeFileSync(join(TAKES, 'rec-1.m4a'), '')
    withIndex((index) => {
      expect(adoptNotes(index, TAKES)).toEqual(['note:1'])
      setRecordingState(index, 'rec:1', 'trashed')
    })
    const { before } = await restoreSnapshot(id)
    write(line)
    await restoreSnapshot(before.id)
    withIndex((index) => adoptNotes(index, TAKES))
    expect(segments()).toEqual([line])
    expect(readdirSync(TAKES)).toContain('note-1.meta.json')
  },
)

test('of a library that is damaged in places, the rest of what the user gave their takes stays, and can be gone back to', async () => {
  const { id } = await saveSnapshot()
  const takes = Array.from({ length: 100 }, (_, at) => `take:${at}`)
  call('Friday', 'memo', 'take:1')
  const pages = withIndex((index) => {
    for (const take of takes) updateUserTranscript(index, take, [{ t: 0, text: 'Harbour '.repeat(100) }])
    return index
      .prepare<[], number>(
        `SELECT rootpage FROM sqlite_master WHERE name = 'analysis'
         UNION ALL SELECT max(pageno) FROM dbstat WHERE name = 'transcripts' AND pagetype = 'leaf'`,
      )
      .pluck()
      .all()
  })
  const damaged = readFileSync(WORKBENCH_INDEX_DB_PATH)
  for (const page of pages) damaged.fill('?', (page - 1) * 4096, page * 4096)
  writeFileSync(WORKBENCH_INDEX_DB_PATH, damaged)
  const countWords = () => withIndex((index) => getTranscriptsByIds(index, takes).size)

  const { before } = await restoreSnapshot(id)
  expect(titlesOf('memo', 'take:1')).toEqual([undefined, 'Friday'])
  expect(countWords()).toBeGreaterThan(90)
  await restoreSnapshot(before.id)
  expect(titlesOf('memo', 'take:1')).toEqual(['Friday', 'Friday'])
  expect(countWords()).toBeGreaterThan(90)
})
