import type { Database } from 'better-sqlite3'
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import type { TitleSuggestionRow } from '../shared/displayTitle.ts'
import { listOutboxOps } from './outbox.ts'
import { clearRecordingState, setRecordingState } from './recordingState.ts'
import {
  getTitleSuggestion,
  getTitleSuggestionsByIds,
  isNewerLocalMachineWrite,
  updateUserTitle,
  upsertSyncedTitleSuggestion,
  upsertTitleSuggestion,
  withdrawUserTitle,
} from './titleSuggestions.ts'

const at = (minute: number) => `2026-05-01T10:0${minute}:00.000Z`

const titleRow = (suggestedTitle: string | null, change: Partial<TitleSuggestionRow> = {}) => ({
  sourceId: 'a',
  originalTitle: 'New Recording 7',
  suggestedTitle,
  transcript: 'the words',
  sampleStartSeconds: 0,
  sampleSeconds: 30,
  transcribeBackend: 'whisper',
  transcribeModel: 'small',
  llmProvider: 'llama',
  llmModel: 'tiny',
  latencyMs: 5,
  estimatedCostUsd: 0,
  suggestedAt: at(5),
  status: suggestedTitle === null ? ('failed' as const) : ('ready' as const),
  error: suggestedTitle === null ? 'no model' : null,
  userEdited: false,
  ...change,
})

type Write = (index: Database, force: boolean) => unknown

const machine =
  (title: string | null): Write =>
  (index, force) =>
    upsertTitleSuggestion(index, titleRow(title), { force })

const synced =
  (title: string, minute: number, userEdited = false): Write =>
  (index, force) =>
    upsertSyncedTitleSuggestion(index, titleRow(title, { suggestedAt: at(minute), userEdited }), { force })

const WRITES = {
  nothing: () => undefined,
  'machine Old': machine('Old'),
  'machine New': machine('New'),
  'machine Mine': machine('Mine'),
  'machine fails': machine(null),
  'user Mine': (index: Database) => void updateUserTitle(index, 'a', '  Mine\n'),
  'user Old': (index: Database) => void updateUserTitle(index, 'a', 'Old'),
  'phone earlier': synced('Phone', 4),
  'phone same time': synced('Phone', 5),
  'phone user earlier': synced('Phone', 4, true),
} satisfies Record<string, Write>

const queued = (index: Database) =>
  listOutboxOps(index).map(({ type, payload }) =>
    [type, payload.titleSource, payload.title].filter(Boolean).join(' '),
  )

const inForce = (index: Database) => {
  const row = getTitleSuggestion(index, 'a')
  return row && `${row.userEdited ? 'user' : 'machine'} ${row.suggestedTitle ?? row.status}`
}

type Case = [
  stored: keyof typeof WRITES,
  write: keyof typeof WRITES,
  force: '' | 'forced',
  after: string,
  ops: string[],
  answer?: string,
]

test.each<Case>([
  ['nothing', 'machine New', '', 'machine New', ['title.set local New']],
  ['nothing', 'machine fails', '', 'machine failed', []],
  ['nothing', 'user Mine', '', 'user Mine', ['title.set user Mine']],
  ['nothing', 'phone earlier', '', 'machine Phone', [], 'written'],
  ['machine fails', 'machine New', '', 'machine New', ['title.set local New']],
  ['machine fails', 'phone earlier', '', 'machine Phone', [], 'written'],
  ['machine Old', 'machine New', '', 'machine New', ['title.set local New']],
  ['machine Old', 'machine Old', '', 'machine Old', []],
  ['machine Old', 'machine fails', '', 'machine failed', []],
  ['machine Old', 'user Mine', '', 'user Mine', ['title.set user Mine']],
  ['machine Old', 'user Old', '', 'user Old', []],
  ['machine Old', 'phone earlier', '', 'machine Old', [], 'skipped-newer-local'],
  ['machine Old', 'phone earlier', 'forced', 'machine Phone', [], 'written'],
  ['machine Old', 'phone same time', '', 'machine Phone', [], 'written'],
  ['machine Old', 'phone user earlier', '', 'user Phone', [], 'written'],
  ['user Mine', 'machine New', '', 'user Mine', []],
  ['user Mine', 'machine New', 'forced', 'machine New', ['title.revert', 'title.set local New']],
  ['user Mine', 'machine Mine', 'forced', 'machine Mine', ['title.revert', 'title.set local Mine']],
  ['user Mine', 'machine fails', '', 'user Mine', []],
  ['user Mine', 'machine fails', 'forced', 'user Mine', []],
  ['user Mine', 'phone user earlier', '', 'user Mine', [], 'skipped-local-edit'],
  ['user Mine', 'phone user earlier', 'forced', 'user Phone', [], 'written'],
  ['phone user earlier', 'machine New', 'forced', 'machine New', ['title.revert', 'title.set local New']],
])('over %s, %s %s: %s stands, and the phone is told %j', (stored, write, force, after, ops, answer) => {
  const index = openTestIndex()
  WRITES[stored](index, false)
  const before = queued(index).length
  expect(WRITES[write](index, force === 'forced')).toBe(answer)
  expect(inForce(index)).toBe(after)
  expect(queued(index).slice(before)).toEqual(ops)
})

test('a first rename keeps what the recording was called before, and later ones leave that alone', () => {
  const index = openTestIndex()
  const machineTitle = (id: string) =>
    index.prepare('SELECT machine_title FROM title_suggestions WHERE source_id = ?').pluck().get(id)
  upsertSyncedTitleSuggestion(index, titleRow('Phone'))
  upsertTitleSuggestion(index, titleRow('Old', { sourceId: 'b' }))
  for (const title of ['Mine', 'Mine, again']) {
    updateUserTitle(index, 'a', title)
    updateUserTitle(index, 'b', title)
    updateUserTitle(index, 'c', title, 'Voice memo')
    expect(['a', 'b', 'c'].map(machineTitle)).toEqual(['Phone', 'Old', null])
  }
  upsertTitleSuggestion(index, titleRow('New', { sourceId: 'b' }), { force: true })
  expect(machineTitle('b')).toBe('New')
  expect(getTitleSuggestion(index, 'a')).toMatchObject({ transcript: 'the words', llmProvider: 'llama' })
  expect(getTitleSuggestion(index, 'c')).toMatchObject({ originalTitle: 'Voice memo', llmProvider: 'user' })
})

test.each<[before: (keyof typeof WRITES)[], after: string | null, ops: string[]]>([
  [['nothing'], null, []],
  [['machine Old'], 'machine Old', ['title.set local Old']],
  [['machine Old', 'phone same time'], 'machine Phone', ['title.set local Phone']],
  // Another try may find one.
  [['machine fails'], null, []],
])('a name that the user takes back leaves the one after %j', (before, after, ops) => {
  const index = openTestIndex()
  for (const write of [...before, 'user Mine'] as const) WRITES[write](index, false)
  const told = queued(index).length
  // Asked twice, since the first answer never arrived.
  for (const _ of ['asked', 'asked again']) withdrawUserTitle(index, 'a')
  expect(inForce(index)).toBe(after)
  expect(queued(index).slice(told)).toEqual(['title.revert', ...ops])
})

test('a recording that came with a name has no other once the user takes theirs back, and is done', () => {
  const index = openTestIndex()
  upsertTitleSuggestion(index, titleRow(null, { status: 'skipped_semantic' }))
  updateUserTitle(index, 'a', 'Mine')
  withdrawUserTitle(index, 'a', { cameWithName: true })
  expect(getTitleSuggestion(index, 'a')).toMatchObject({ status: 'skipped_semantic', suggestedTitle: null })
})

test('a blank name is refused and changes nothing', () => {
  const index = openTestIndex()
  expect(() => updateUserTitle(index, 'a', ' \n')).toThrow('Title must be non-empty')
  expect([inForce(index), queued(index)]).toEqual([null, []])
})

test('a deleted recording gets no machine title, whoever asks: a new name would bring it back', () => {
  const index = openTestIndex()
  setRecordingState(index, 'a', 'deleted')
  const before = queued(index).length
  upsertTitleSuggestion(index, titleRow('New'), { force: true })
  expect([inForce(index), queued(index).length]).toEqual([null, before])
  clearRecordingState(index, 'a')
  upsertTitleSuggestion(index, titleRow('New'))
  expect(inForce(index)).toBe('machine New')
})

test('a title whose op cannot be queued is not stored', () => {
  const index = openTestIndex()
  updateUserTitle(index, 'a', 'Mine')
  index.exec("CREATE TRIGGER full BEFORE INSERT ON sync_outbox BEGIN SELECT RAISE(ABORT, 'full'); END")
  expect(() => updateUserTitle(index, 'a', 'Other')).toThrow('full')
  expect(() => upsertTitleSuggestion(index, titleRow('New'), { force: true })).toThrow('full')
  expect(inForce(index)).toBe('user Mine')
})

test('only a readable, strictly later time makes the local title the newer one', () => {
  const times = [at(4), at(5), at(6), 'soon', null]
  expect(times.map((time) => isNewerLocalMachineWrite(time, at(5)))).toEqual([
    false,
    false,
    true,
    false,
    false,
  ])
  expect(isNewerLocalMachineWrite(at(5), 'soon')).toBe(false)
})

test('titles of any number of recordings are read together', () => {
  const index = openTestIndex()
  const ids = Array.from({ length: 1000 }, (_, n) => `id-${n}`)
  for (const id of ['id-0', 'id-500', 'id-999']) updateUserTitle(index, id, `Title of ${id}`)
  expect([...getTitleSuggestionsByIds(index, ids)].map(([id, row]) => [id, row.suggestedTitle])).toEqual([
    ['id-0', 'Title of id-0'],
    ['id-500', 'Title of id-500'],
    ['id-999', 'Title of id-999'],
  ])
})
