import { expect, test } from 'vitest'
import { storeSungTake } from '../../test/sungTake.ts'
import { syncDeviceId } from '../container/identity.ts'
import { buildLibrarySnapshot, writeLibrarySnapshot } from '../container/librarySnapshot.ts'
import { type LWWRegister, type MergedRecording, newMergedRecording } from '../container/mergedRecording.ts'
import { setRecordingLabels } from '../database/labels.ts'
import { listOutboxOps, withoutOutboxEmission } from '../database/outbox.ts'
import { setRecordingState } from '../database/recordingState.ts'
import { updateUserTitle, upsertTitleSuggestion } from '../database/titleSuggestions.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH } from '../filesystem/paths.ts'
import { restoreSnapshot } from './restore.ts'
import { saveSnapshot } from './snapshots.ts'

const stamp = { timestampMs: 1, deviceId: 'phone', seq: 1 }
const written = <Value>(value: Value, rank: 0 | 1 = 0): LWWRegister<Value> => ({ value, stamp, rank })

const words = (text: string, userEdited: boolean) =>
  written(
    {
      text,
      segments: [{ t: 0, text }],
      backend: 'local',
      model: 'base',
      status: 'ready',
      error: null,
      isPartial: false,
      speechKind: 'lyrics' as const,
      sampleStartSeconds: 0,
      sampleSeconds: 4,
      userEdited,
      transcribedAt: null,
      originalText: null,
      originalSegments: null,
    },
    userEdited ? 1 : 0,
  )

const tag = (displayName: string, present = true) =>
  [displayName.toLowerCase(), { displayName, present, stamp }] as const

/** What the devices agreed on after the snapshot, and what they must be told for the snapshot to hold. */
const SINCE: Record<string, [Partial<MergedRecording>, string[]]> = {
  'machine-title': [{ title: written('Typed since', 1) }, ['title.revert', 'title.set Harbour local']],
  'typed-title': [{ title: written('Typed since', 1) }, ['title.set Mine user']],
  'same-title': [{ title: written('Harbour', 1) }, []],
  'machine-words': [
    { transcript: words('Typed since', true) },
    ['transcript.revert', 'transcript.set Heard false'],
  ],
  'typed-words': [{ transcript: words('Mine', false) }, ['transcript.set Mine true']],
  'phone:both-typed': [{ transcript: words('Typed there', true) }, []],
  'phone:typed-since': [{ transcript: words('Typed since', true) }, ['transcript.set Mine true']],
  // An earlier restore did that.
  'phone:taken-back': [
    { transcript: { ...words('Heard', false), stamp: { ...stamp, deviceId: syncDeviceId(), seq: 2 } } },
    ['transcript.set Typed there true'],
  ],
  'same-words': [{ transcript: words('Heard', false) }, []],
  'typed-since': [
    { title: written('Typed since', 1), transcript: words('Typed since', true) },
    ['title.revert', 'transcript.revert'],
  ],
  // By a snapshot that was saved after a Start over, before any pass.
  'typed-before': [
    {
      createdByDeviceId: syncDeviceId(),
      title: written('Typed before', 1),
      transcript: words('Typed before', true),
    },
    [],
  ],
  'heard-since': [{ title: written('Harbour'), transcript: words('Heard', false) }, []],
  active: [{ state: written('deleted') }, ['state.resurrect', 'state.set active']],
  // Another device may have changed it while it was deleted, and nobody has seen that yet.
  back: [
    {
      state: written('deleted'),
      title: written('Harbour'),
      tags: new Map([tag('Demo')]),
      note: written('In D'),
    },
    [
      ...['title.set Harbour local', 'state.resurrect', 'state.set active'],
      ...['tag.add Demo', 'note.set In D'],
    ],
  ],
  archived: [{}, ['state.set trashed']],
  // Tags that nobody sees now would come to light with the restore that brings it back.
  deleted: [{}, ['state.set deleted']],
  unsorted: [
    { tags: new Map([tag('Demo'), tag('Gone', false)]), note: written('In D'), reviewed: written(true) },
    ['tag.remove Demo', 'note.set ', 'reviewed.set false'],
  ],
  unannounced: [{ hasCreated: false, state: written('deleted') }, []],
  // Nobody had told of them when the snapshot was saved.
  'first-told': [{ createdByDeviceId: syncDeviceId(), note: written('In D') }, ['note.set ']],
  'phone:new': [{ state: written('trashed'), tags: new Map([tag('Demo')]), note: written('In D') }, []],
}
/** The devices knew these when the snapshot was saved, though nothing had been done to them. */
const UNTOUCHED = ['active', 'unsorted', 'typed-since', 'heard-since']

/** What the devices agree on, as the last pass read it. */
function writeContainerView(records: Record<string, Partial<MergedRecording>>) {
  const merged = Object.entries(records).map(([sourceId, facts]) => ({
    ...newMergedRecording(sourceId),
    hasCreated: true,
    ...facts,
  }))
  const summary = { protocolVersion: 1, devices: [], opsTotal: 0, gaps: [], malformed: [] }
  const container = buildLibrarySnapshot({ root: '/container', syncDeviceId: null, summary, merged })
  writeLibrarySnapshot(CONTAINER_LIBRARY_SNAPSHOT_PATH, container)
}

/** What waits to be told of each recording. */
function toldOps() {
  const told = new Map(Object.keys(SINCE).map((sourceId) => [sourceId, [] as string[]]))
  for (const { sourceId, type, payload, publishedAt } of withIndex((index) => listOutboxOps(index))) {
    // A later title or text, which no pass has brought here yet, must stand.
    const isOldNews = publishedAt !== null && Date.parse(publishedAt) === stamp.timestampMs + 1
    expect(isOldNews, type).toBe(['title.revert', 'transcript.revert'].includes(type))
    const { title, titleSource, text, userEdited, ...others } = payload
    const facts =
      type === 'title.set'
        ? [title, titleSource]
        : type === 'transcript.set'
          ? [text, userEdited]
          : Object.values(others)
    told.get(sourceId)?.push([type, ...facts].join(' '))
  }
  return Object.fromEntries(told)
}

test('what a restore brings back wins over what the devices were told since', async () => {
  withoutOutboxEmission(() =>
    withIndex((index) => {
      for (const sourceId of ['machine-title', 'same-title', 'back']) {
        upsertTitleSuggestion(index, {
          sourceId,
          originalTitle: null,
          suggestedTitle: 'Harbour',
          status: 'ready',
          transcript: '',
          sampleStartSeconds: 0,
          sampleSeconds: 0,
          transcribeBackend: 'local',
          transcribeModel: 'base',
          llmProvider: 'local',
          llmModel: 'small',
          latencyMs: 0,
          estimatedCostUsd: 0,
          error: null,
        })
      }
      updateUserTitle(index, 'typed-title', 'Mine')
      for (const id of ['machine-words', 'same-words']) storeSungTake(index, id, ['Heard'])
      for (const id of ['typed-words', 'phone:both-typed', 'phone:typed-since', 'phone:taken-back']) {
        updateUserTranscript(index, id, [{ t: 0, text: 'Mine' }])
      }
      setRecordingState(index, 'archived', 'trashed')
      setRecordingState(index, 'deleted', 'deleted')
      setRecordingLabels(
        index,
        ['back', 'deleted'].map((sourceId) => ({ sourceId, tags: ['Demo'], note: 'In D' })),
      )
    }),
  )
  writeContainerView({
    ...Object.fromEntries(UNTOUCHED.map((id) => [id, {}])),
    'phone:both-typed': { transcript: words('Typed there', true) },
    'phone:taken-back': { transcript: words('Typed there', true) },
    'phone:typed-since': { transcript: words('Mine', true) },
  })
  const { id } = await saveSnapshot()
  writeContainerView(
    Object.fromEntries(Object.entries(SINCE).map(([sourceId, [since]]) => [sourceId, since])),
  )

  const expected = Object.entries(SINCE).map(([sourceId, [, ops]]) => [sourceId, ops])
  await restoreSnapshot(id)
  expect(toldOps()).toEqual(Object.fromEntries(expected))
  // As long as no pass has told of it, the next restore has as much to tell.
  await restoreSnapshot(id)
  expect(toldOps()).toEqual(Object.fromEntries(expected))
})
