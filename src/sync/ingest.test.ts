import { expect, onTestFinished, test, vi } from 'vitest'
import { opsOf, type Said } from '../../test/syncOps.ts'
import { openTestIndex } from '../../test/testIndex.ts'
import { merge } from '../container/merge.ts'
import type { MergedRecording } from '../container/mergedRecording.ts'
import { getAnalysis, upsertAnalysis } from '../database/analyses.ts'
import { getDeletedNamesBySourceIds } from '../database/deletedNames.ts'
import {
  DEFAULT_RECORDING_LABELS,
  getRecordingLabelsByIds,
  type RecordingLabels,
  setRecordingLabels,
} from '../database/labels.ts'
import { type MachineTranscript, upsertTranscript } from '../database/machineTranscripts.ts'
import { openWorkbenchIndex } from '../database/open.ts'
import { countOutboxOps, deleteOutboxOps, lastOpNumber, listOutboxOps } from '../database/outbox.ts'
import { clearRecordingState, getRecordingState, setRecordingState } from '../database/recordingState.ts'
import { listSavedTexts } from '../database/savedTexts.ts'
import {
  getTitleSuggestion,
  updateUserTitle,
  upsertTitleSuggestion,
  withdrawUserTitle,
} from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import {
  clearUserTranscript,
  putWordsBack,
  readWordsBefore,
  resetUserTranscript,
  updateUserTranscript,
  withdrawTranscript,
} from '../database/userTranscripts.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { type IngestOptions, ingestMergedRecordings, listNewDeletions } from './ingest.ts'

const MAC = 'mac:1'
const CREATED: Said = ['08:00', 'recording.created', { recordedAt: '2026-03-01T08:00:00.000Z' }]

/** A Mac that hears of one recording, pass after pass. */
function macWith(id = 'phone:a', said: Said[] = [CREATED]) {
  const index = openTestIndex()
  let before: ReadonlyMap<string, MergedRecording> = new Map()
  const read = new Set<string>()
  const agreed = () => merge(opsOf(said).map((op) => ({ ...op, sourceId: id })))
  return {
    id,
    index,
    agreed,
    pass(news: readonly Said[] = [], options: Partial<IngestOptions> = {}) {
      said.push(...news)
      const ops = opsOf(said).map((op) => ({ ...op, sourceId: id }))
      const merged = merge(ops)
      const result = ingestMergedRecordings(index, merged.values(), {
        selfDeviceId: MAC,
        ops,
        before,
        isRead: (opId) => read.has(opId),
        ...options,
      })
      before = merged
      for (const { id: opId } of ops) if (!result.unreadEdits.includes(opId)) read.add(opId)
      return result
    },
    publish(time: string) {
      const owed = listOutboxOps(index)
      said.push(...owed.map(({ type, payload }): Said => [time, type, payload, MAC]))
      deleteOutboxOps(
        index,
        owed.map((row) => row.id),
      )
    },
    labels: () => getRecordingLabelsByIds(index, [id]).get(id) ?? DEFAULT_RECORDING_LABELS,
    title: () => getTitleSuggestion(index, id)?.suggestedTitle,
    words: () => getTranscript(index, id)?.text,
    kept: () => listSavedTexts(index, id).map(({ text }) => text),
  }
}
type Mac = ReturnType<typeof macWith>

const named = (title: string, titleSource = 'user') => ({ title, titleSource })
const wrote = (text: string, more: object = { userEdited: true }) => ({
  text,
  segments: [{ t: 0, text }],
  ...more,
})
const type = ({ index, id }: Mac, text: string, more: object = {}) =>
  updateUserTranscript(index, id, [{ t: 0, text, ...more }])

test.each<[string, Said, (mac: Mac) => unknown, Said, (mac: Mac) => unknown, unknown[]]>([
  [
    'a tag',
    ['09:00', 'tag.add', { tag: 'demo' }],
    ({ index, id }) => setRecordingLabels(index, [{ sourceId: id, tags: ['Keepers'] }]),
    ['11:00', 'tag.add', { tag: 'Hold' }],
    (mac) => mac.labels().tags,
    [['demo'], ['Keepers'], ['Hold', 'Keepers']],
  ],
  [
    'the spelling of a tag',
    ['09:00', 'tag.add', { tag: 'demo' }],
    ({ index, id }) => setRecordingLabels(index, [{ sourceId: id, tags: ['Demo'] }]),
    ['11:00', 'tag.add', { tag: 'DEMO' }],
    (mac) => mac.labels().tags,
    [['demo'], ['Demo'], ['DEMO']],
  ],
  [
    'a note',
    ['09:00', 'note.set', { note: 'phone' }],
    ({ index, id }) => setRecordingLabels(index, [{ sourceId: id, note: 'mac' }]),
    ['11:00', 'note.set', { note: 'phone again' }],
    (mac) => mac.labels().note,
    ['phone', 'mac', 'phone again'],
  ],
  [
    'the tick for what was heard',
    ['09:00', 'reviewed.set', { reviewed: true }],
    ({ index, id }) => setRecordingLabels(index, [{ sourceId: id, reviewed: false }]),
    ['11:00', 'reviewed.set', { reviewed: true }],
    (mac) => mac.labels().reviewed,
    [true, false, true],
  ],
  [
    'the Archive',
    ['09:00', 'state.set', { state: 'active' }],
    ({ index, id }) => setRecordingState(index, id, 'trashed'),
    ['11:00', 'state.set', { state: 'active' }],
    ({ index, id }) => getRecordingState(index, id),
    ['active', 'trashed', 'active'],
  ],
  [
    'a way back from deletion',
    ['09:00', 'state.set', { state: 'deleted' }],
    ({ index, id }) => clearRecordingState(index, id),
    ['11:00', 'state.set', { state: 'trashed' }],
    ({ index, id }) => getRecordingState(index, id),
    ['deleted', 'active', 'trashed'],
  ],
  [
    'a title',
    ['09:00', 'title.set', named('phone')],
    ({ index, id }) => updateUserTitle(index, id, 'mac'),
    ['11:00', 'title.set', named('phone again')],
    (mac) => mac.title(),
    ['phone', 'mac', 'phone again'],
  ],
])(
  '%s that was changed here stays, told or not, until another device changes it after that',
  (_, first, change, next, read, [phones, macs, last]) => {
    const mac = macWith()
    mac.pass([first])
    expect(read(mac)).toEqual(phones)
    change(mac)
    for (let pass = 0; pass < 2; pass++) {
      mac.pass()
      expect(read(mac)).toEqual(macs)
    }
    mac.publish('10:00')
    mac.pass()
    expect(read(mac)).toEqual(macs)
    mac.pass([next])
    expect(read(mac)).toEqual(last)
    expect(countOutboxOps(mac.index)).toBe(0)
  },
)

test('a change that the user makes while the pass has just read the library stays', () => {
  const mac = macWith()
  const { index, id } = mac
  mac.pass([['09:00', 'note.set', { note: 'phone' }]])
  const ops = opsOf([CREATED, ['10:00', 'note.set', { note: 'phone again' }]])
  const app = openWorkbenchIndex(index.name)
  const interrupted = new Proxy(index, {
    get(target, name) {
      // As another process does it, which queues its changes.
      if (name === 'transaction' && !target.inTransaction)
        app.exec(`UPDATE recording_labels SET note = 'mac';
          INSERT INTO sync_outbox (source_id, type, payload_json, created_at) VALUES ('${id}', 'note.set', '{}', '')`)
      const value = Reflect.get(target, name, target)
      return typeof value === 'function' ? value.bind(target) : value
    },
  })
  ingestMergedRecordings(interrupted, merge(ops).values(), { selfDeviceId: MAC, ops, before: new Map() })
  app.close()
  expect(mac.labels().note).toBe('mac')
})

test('a rating and a category from the phone land once, and the Mac’s later choice stays', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-03-01T10:00:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  const mac = macWith()
  const phones: Said[] = [
    ['09:00', 'rating.set', { rating: 3 }],
    ['09:00', 'category.set', { category: 'Riff' }],
  ]
  mac.pass(phones)
  expect(mac.labels()).toMatchObject({ rating: 3, category: 'Riff' })
  setRecordingLabels(mac.index, [{ sourceId: mac.id, rating: 8, category: 'Lyric' }])
  mac.pass([['09:30', 'rating.set', { rating: 5 }]])
  expect(mac.labels()).toMatchObject({ rating: 8, category: 'Lyric' })
  mac.pass([['11:00', 'rating.set', { rating: null }]])
  expect(mac.labels()).toMatchObject({ rating: null, category: 'Lyric' })
})

test('every label that the user gives a recording on one Mac reaches the others, but for those that stay', () => {
  type Staying = 'category' | 'rating' | 'trimStartSeconds' | 'trimEndSeconds'
  const given: Omit<RecordingLabels, Staying> = { tags: ['Demo'], reviewed: true, note: 'In D' }
  const said = [CREATED]
  const mac = macWith('phone:a', said)
  const other = macWith('phone:a', said)
  setRecordingLabels(mac.index, [{ sourceId: mac.id, ...given }])
  mac.publish('09:00')
  other.pass([], { selfDeviceId: 'mac:2' })
  expect(other.labels()).toEqual({ ...DEFAULT_RECORDING_LABELS, ...given })
})

test('a pass with nothing new writes nothing, and the Mac’s own words keep their times', () => {
  const mac = macWith('memo')
  const { index, id } = mac
  const heard: MachineTranscript = {
    sourceId: id,
    text: 'the river',
    segments: [{ t: 0, text: 'the river' }],
    sampleStartSeconds: 0,
    sampleSeconds: 9,
    isPartial: false,
    speechKind: 'lyrics',
    transcribeBackend: 'whisper_cpp',
    transcribeModel: 'small',
    status: 'ready',
    error: null,
    words: [{ text: 'the', start: 0, end: 1 }],
  }
  upsertTranscript(index, heard)
  upsertTitleSuggestion(index, {
    ...heard,
    status: 'ready',
    originalTitle: null,
    suggestedTitle: 'River',
    transcript: heard.text,
    llmProvider: 'local',
    llmModel: 'small',
    latencyMs: 1,
    estimatedCostUsd: 0,
  })
  setRecordingLabels(index, [{ sourceId: id, tags: ['zither', 'Alpha', 'Mined'], note: 'Try in D' }])
  mac.publish('09:00')
  mac.pass([
    ['09:30', 'analysis.set', { contentStyle: 'Sung' }],
    ['09:30', 'rating.set', { rating: 3 }],
    ['09:30', 'state.set', { state: 'trashed' }],
  ])
  const changes = () => index.prepare<[], number>('SELECT total_changes()').pluck().get()
  const before = changes()
  const counts = { examined: 1, labelsWritten: 1, transcriptsWritten: 1, titlesWritten: 1 }
  for (const force of [false, true]) expect(mac.pass([], { force })).toMatchObject(counts)
  expect(changes()).toBe(before)
  expect(getTranscript(index, id)?.words).toEqual(heard.words)
  expect(mac.labels().tags).toEqual(['zither', 'Alpha', 'Mined'])
})

test('words that the user clears stay away, also when the pass that told them was cut off', () => {
  const mac = macWith('memo')
  const { index, id } = mac
  const heard = {
    sourceId: id,
    sampleStartSeconds: 0,
    sampleSeconds: 9,
    transcribeBackend: 'whisper_cpp',
    transcribeModel: 'small',
    status: 'ready',
    error: null,
  } as const
  const text = 'the river'
  upsertTranscript(index, { ...heard, text, segments: [{ t: 0, text }], isPartial: false })
  upsertTitleSuggestion(index, {
    ...heard,
    originalTitle: null,
    suggestedTitle: 'River',
    transcript: text,
    llmProvider: 'local',
    llmModel: 'small',
    latencyMs: 0,
    estimatedCostUsd: 0,
  })
  mac.publish('09:00')
  withdrawTranscript(index, id)
  for (let pass = 0; pass < 2; pass++) {
    mac.pass()
    expect(mac.words()).toBeUndefined()
  }
})

test('words from the phone land again and again, but never over what exists only here', () => {
  const mac = macWith()
  mac.pass([['09:00', 'transcript.set', wrote('one')]])
  mac.pass([['09:30', 'transcript.set', wrote('two')]])
  expect(mac.words()).toBe('two')

  type(mac, 'typed here')
  expect(mac.pass([['10:30', 'transcript.set', wrote('four')]]).preservedLocalEdits).toEqual([mac.id])
  expect(mac.words()).toBe('typed here')
  mac.pass([], { force: true })
  expect(mac.words()).toBe('four')

  clearUserTranscript(mac.index, mac.id)
  mac.pass()
  expect(mac.words()).toBeUndefined()
  mac.pass([['11:00', 'transcript.set', wrote('five')]])
  expect(mac.words()).toBe('five')
})

const BOLD = [{ start: 0, end: 2, style: 'bold' as const }]
const sing = (...lines: [text: string, chords?: string][]) =>
  lines.map(([text, chords]) => ({ t: 0, text, ...(chords && { chords, marks: BOLD }) }))
const phoneWrote = (...lines: string[]) => ({
  text: lines.join('\n'),
  segments: lines.map((text) => ({ t: 0, text })),
  userEdited: true,
})

test.each([
  ['the Mac', 'memo', { userEdited: true }],
  ['the phone', 'phone:a', { userEdited: true }],
  ['the phone, heard there', 'phone:a', {}],
])('chords hold back no verse that the phone adds to a recording of %s', (_of, id, first) => {
  const mac = macWith(id)
  const { index } = mac
  const kept = () => listSavedTexts(index, id).map(({ segments }) => segments)
  const lines = () => getTranscript(index, id)?.segments
  mac.pass([['08:30', 'transcript.set', { ...phoneWrote('We sail', 'Oh', 'Oh', 'At nine'), ...first }]])
  const song = sing(['We sail', 'C'], ['Oh'], ['Oh', 'G'], ['At nine', 'Am'])
  updateUserTranscript(index, id, song)
  mac.publish('09:00')
  mac.pass()

  const more = ['Oh', 'A verse', 'We sail', 'Oh', 'Oh', 'At nine']
  mac.pass([['10:00', 'transcript.set', phoneWrote(...more)]])
  const longer = [...sing(['Oh'], ['A verse']), ...song]
  expect([lines(), kept()]).toEqual([longer, []])

  mac.pass([['11:00', 'transcript.set', phoneWrote('At ten', 'We sail')]])
  expect([lines(), kept()]).toEqual([sing(['At ten'], ['We sail', 'C']), [longer]])
  // Those of the line that is changed next are in that copy.
  mac.pass([['11:30', 'transcript.set', phoneWrote('At ten', 'They sail')]])
  expect([lines(), kept()]).toEqual([sing(['At ten'], ['They sail']), [longer]])

  updateUserTranscript(index, id, longer)
  mac.pass()
  mac.publish('12:00')
  mac.pass()
  expect(lines()).toEqual(longer)
  mac.pass([['13:00', 'transcript.revert']])
  expect(lines()?.length).not.toBe(longer.length)
  expect(kept().at(-1)).toEqual(longer)
})

test('the blank lines of a song outlive a phone that leaves them out, and are no news with every pass', () => {
  const mac = macWith('memo')
  const lines = () => getTranscript(mac.index, mac.id)?.segments.map(({ text, chords }) => chords ?? text)
  updateUserTranscript(mac.index, mac.id, [
    { t: 0, text: '', chords: 'Am  F' },
    ...sing(['  We sail'], [''], ['At nine'], ['']),
    ...sing(['', 'G'], ['Or never']),
  ])
  mac.publish('09:00')
  mac.pass([['10:00', 'transcript.set', phoneWrote('  We sail', 'At ten', 'Or never')]])
  expect(lines()).toEqual(['Am  F', '  We sail', '', 'At ten', '', 'G', 'Or never'])
  const changes = mac.index.prepare('SELECT total_changes()').pluck()
  const before = changes.get()
  mac.pass()
  expect(changes.get()).toBe(before)

  const text = 'We sail\n\nAt ten\n\nOr never'
  mac.pass([['11:00', 'transcript.set', { ...phoneWrote('We sail', 'At ten', 'Or never'), text }]])
  expect(lines()).toEqual(['Am  F', 'We sail', '', 'At ten', 'G', 'Or never'])
})

test.each<[string, (mac: Mac) => unknown, string | undefined]>([
  ['an edit', (mac) => type(mac, 'typed here'), 'typed here'],
  ['a clear', ({ index, id }) => withdrawTranscript(index, id), undefined],
  [
    'a reset',
    (mac) => {
      type(mac, 'misheard')
      resetUserTranscript(mac.index, mac.id)
    },
    'heard',
  ],
])(
  'words from the phone that come after %s here, but were typed before it, are kept',
  (_what, change, shown) => {
    const mac = macWith('memo')
    mac.pass([['08:30', 'transcript.set', wrote('heard', {})]])
    mac.pass([['08:40', 'transcript.set', wrote('seen')]])
    change(mac)
    mac.publish('10:00')
    mac.pass()
    expect([mac.words(), mac.kept()]).toEqual([shown, []])
    const late: Said[] = [
      ['09:00', 'transcript.set', wrote('draft')],
      ['09:30', 'transcript.set', wrote('late')],
    ]
    for (const news of [late, []]) {
      mac.pass(news)
      expect([mac.words(), mac.kept()]).toEqual([shown, ['late']])
    }
  },
)

test('words of the phone’s that never showed here, where the user had typed others, are kept when a restore takes them back', () => {
  const mac = macWith()
  type(mac, 'mine')
  mac.pass([['09:00', 'transcript.set', wrote('a verse')]])
  expect([mac.words(), mac.kept()]).toEqual(['mine', []])
  mac.pass([['10:00', 'transcript.revert', {}, MAC]])
  expect(mac.kept()).toEqual(['a verse'])
})

test('words typed here are kept when others take their place that don’t know them', () => {
  const mac = macWith('memo')
  type(mac, 'We sail\nat nine\nor never')
  mac.publish('09:00')
  mac.pass([['10:00', 'transcript.set', wrote('We sail\nat ten\nor never')]])
  expect(mac.kept()).toEqual([])
  type(mac, 'We sail\nat ten\nor never\nMy verse')
  mac.publish('11:00')
  mac.pass([['12:00', 'transcript.set', wrote('We sail\nat ten\nTheir verse')]])
  expect(mac.kept()).toEqual(['We sail\nat ten\nor never\nMy verse'])
  mac.pass([['13:00', 'transcript.set', wrote('They sail')]])
  expect(mac.kept()).toHaveLength(1)
})

test.each(['mac:0', 'mac:2'])(
  'once %s, set up from a copy of this Mac, has told all anew, no words that others replace are lost',
  (copy) => {
    const mac = macWith('memo')
    mac.pass()
    type(mac, 'We sail')
    mac.publish('09:00')
    mac.pass([['09:00', 'transcript.set', wrote('We sail'), copy]])
    mac.pass([['08:30', 'transcript.set', wrote('late')]])
    expect([mac.words(), mac.kept()]).toEqual(['We sail', ['late']])
    mac.pass([['10:00', 'transcript.set', wrote('They row')]])
    expect([mac.words(), mac.kept().sort()]).toEqual(['They row', ['We sail', 'late']])
  },
)

test('what the user takes back on the phone goes here as well, with what this Mac had told', () => {
  const mac = macWith('memo')
  mac.pass([
    ['08:30', 'title.set', named('by machine', 'local')],
    ['08:30', 'transcript.set', wrote('heard', {})],
  ])
  updateUserTitle(mac.index, mac.id, 'mine')
  type(mac, 'typed')
  mac.publish('09:00')
  mac.pass()
  expect([mac.title(), mac.words()]).toEqual(['mine', 'typed'])
  mac.pass([
    ['10:00', 'title.revert'],
    ['10:00', 'transcript.revert'],
  ])
  expect([mac.title(), mac.words()]).toEqual(['by machine', 'heard'])
})

test('words that were only ever typed have no older edit behind them', () => {
  const mac = macWith()
  mac.pass([['09:00', 'transcript.set', wrote('one')]])
  mac.pass([['10:00', 'transcript.set', wrote('two')]])
  type(mac, 'three')
  expect(resetUserTranscript(mac.index, mac.id).text).toBe('three')
})

test('words that came without their lines have them here, as have the machine’s behind them', () => {
  const mac = macWith()
  const typed = { text: 'We want\n\nto the river', originalText: 'We won to the liver', userEdited: true }
  mac.pass([['09:00', 'transcript.set', typed]])
  expect(getTranscript(mac.index, mac.id)?.segments).toEqual([
    { t: 0, text: 'We want' },
    { t: 0, text: '' },
    { t: 0, text: 'to the river' },
  ])
  expect(resetUserTranscript(mac.index, mac.id).segments).toEqual([{ t: 0, text: 'We won to the liver' }])
})

test('a title and words that the user takes back stay away, told or not', () => {
  const mac = macWith('memo')
  const before = readWordsBefore(mac.index, mac.id)
  updateUserTitle(mac.index, mac.id, 'mine')
  type(mac, 'mine')
  mac.publish('09:00')
  withdrawUserTitle(mac.index, mac.id)
  putWordsBack(mac.index, mac.id, before)
  for (const time of ['10:00', '11:00']) {
    mac.pass()
    expect([mac.title(), mac.words()]).toEqual([undefined, undefined])
    mac.publish(time)
  }
})

test('what is taken back before anybody heard of it takes nothing away that was typed on the phone', () => {
  const mac = macWith('memo')
  const before = readWordsBefore(mac.index, mac.id)
  for (const text of ['mine', 'not mine', 'mine']) updateUserTitle(mac.index, mac.id, text)
  withdrawUserTitle(mac.index, mac.id, { lastOp: 0 })
  const lastOp = lastOpNumber(mac.index)
  for (const text of ['x', 'xy']) type(mac, text)
  putWordsBack(mac.index, mac.id, before, lastOp)
  mac.publish('10:00')
  mac.pass([
    ['09:00', 'title.set', named('phone')],
    ['09:00', 'transcript.set', wrote('phone')],
  ])
  expect([mac.title(), mac.words()]).toEqual(['phone', 'phone'])
})

test('a title that nobody but the user gave goes with it, and a machine may find one', () => {
  const mac = macWith()
  mac.pass([['09:00', 'title.set', named('mine')]])
  mac.pass([['10:00', 'title.revert']])
  expect(getTitleSuggestion(mac.index, mac.id)).toBeNull()
})

const listed: VoiceMemoRecord = {
  sourceId: 'memo',
  deviceId: 'mac-synced-store',
  title: 'New Recording',
  recordedAt: null,
  durationSeconds: null,
  originalRelativePath: 'memo.m4a',
  resolvedBackupPath: null,
  fileSizeBytes: null,
  deleted: false,
  rawMetadata: {},
}

test('a memo that the phone deletes stays hidden under its name, whatever title comes late', () => {
  const mac = macWith('memo')
  mac.pass([['09:00', 'title.set', named('Harbour')]])
  const news: Said[] = [['10:00', 'state.set', { state: 'deleted' }]]
  const localRecords = new Map([[listed.sourceId, listed]])
  expect(mac.pass(news, { localRecords }).tombstonedMacRecords).toEqual(['memo'])
  expect(listNewDeletions(mac.index, mac.agreed().values())).toEqual([])
  mac.pass([['09:30', 'title.set', named('Dock')]], { localRecords })
  expect(getRecordingState(mac.index, 'memo')).toBe('deleted')
  expect(getDeletedNamesBySourceIds(mac.index, ['memo']).get('memo')).toEqual({
    nameKey: 'harbour',
    rawNameKey: 'new recording',
  })
  expect(mac.title()).toBe('Harbour')
  mac.pass([['11:00', 'state.resurrect']])
  expect([getRecordingState(mac.index, 'memo'), mac.title()]).toEqual(['active', 'Dock'])
  expect(getDeletedNamesBySourceIds(mac.index, ['memo'])).toEqual(new Map())
})

test('what no device wrote changes nothing', () => {
  const mac = macWith()
  const { index, id } = mac
  setRecordingState(index, id, 'trashed')
  setRecordingLabels(index, [{ sourceId: id, tags: ['demo', 'Mined'], note: 'mine', rating: 5 }])
  deleteOutboxOps(
    index,
    listOutboxOps(index).map((row) => row.id),
  )
  mac.pass()
  expect(getRecordingState(index, id)).toBe('trashed')
  expect(mac.labels()).toMatchObject({ tags: ['demo', 'Mined'], note: 'mine', rating: 5 })
  mac.pass([['09:00', 'tag.remove', { tag: 'demo' }]])
  expect(mac.labels().tags).toEqual(['Mined'])
})

test('what is told of a recording before the recording itself lands with it', () => {
  const mac = macWith('phone:a', [])
  const ahead: Said[] = [
    ['09:00', 'transcript.set', wrote('one')],
    ['09:00', 'rating.set', { rating: 3 }],
    ['09:00', 'analysis.set', { contentStyle: 'Sung' }],
  ]
  expect(mac.pass(ahead).examined).toBe(0)
  expect(mac.words()).toBeUndefined()
  mac.pass([CREATED])
  expect([mac.words(), mac.labels().rating]).toEqual(['one', 3])
  expect(getAnalysis(mac.index, mac.id)?.contentStyle).toBe('Sung')
})

test('a title made of what nobody sang is held back, one that the user gave isn’t', () => {
  const mac = macWith()
  const noise: Said = ['09:00', 'transcript.set', wrote('thank you', { speechKind: 'hallucinated' })]
  const result = mac.pass([noise, ['09:00', 'title.set', named('Thank you', 'local')]])
  expect(result.withheldUntrustedTitles).toEqual([mac.id])
  expect(mac.title()).toBeUndefined()
  mac.pass([['09:30', 'title.set', named('Mine')]])
  expect(mac.title()).toBe('Mine')
})

test('the phone’s analysis gives way to a later one of this Mac', () => {
  const mac = macWith()
  mac.pass([['09:00', 'analysis.set', { contentStyle: 'Sung' }]])
  expect(getAnalysis(mac.index, mac.id)).toMatchObject({
    contentStyle: 'Sung',
    confidence: 0,
    evidenceJson: '{}',
    analyzerVersion: 'sync',
  })
  upsertAnalysis(mac.index, {
    sourceId: mac.id,
    contentStyle: 'Guitar',
    confidence: 0.9,
    evidenceJson: '{"components":[]}',
    description: null,
    analyzerVersion: '7',
    status: 'ready',
    error: null,
  })
  mac.pass()
  expect(getAnalysis(mac.index, mac.id)?.contentStyle).toBe('Guitar')
})
