/*
 * Checks how recordings are archived, restored and deleted through the API, and how a take's file
 * goes to the Trash. startLibrary posts to the server and reads the same index directly: states,
 * the names remembered for deleted recordings, and the operations waiting in the outbox.
 * startWithTake adds real files and a pretended macOS, so that moving a file can be followed on
 * disk and made to fail.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openServerIndex, recordingOf, startTestServer } from '../../../test/apiServer.ts'
import { useStandIns } from '../../../test/standIns.ts'
import { listOutboxOps, withoutOutboxEmission } from '../../database/outbox.ts'
import { getRecordingState } from '../../database/recordingState.ts'
import { updateUserTitle } from '../../database/titleSuggestions.ts'
import { WORKBENCH_HOME, WORKBENCH_TAKES_DIR } from '../../filesystem/paths.ts'
import { pretendPlatform } from '../../runtime/hostPlatform.ts'
import { readTakeSidecar, writeTakeSidecar } from '../../takes/sidecar.ts'
import { readTelemetryState } from '../../telemetry/counters.ts'
import type { VoiceMemoRecord } from '../../voice-memos/types.ts'

async function startLibrary(recordings: VoiceMemoRecord[]) {
  const { send } = await startTestServer({ recordings })
  const index = openServerIndex()
  return {
    index,
    post: (path: string, body?: unknown) => send('POST', `/api/recordings/${path}`, body),
    stateOf: (id: string) => getRecordingState(index, id),
    tombstones: () =>
      index.prepare('SELECT source_id, name_key, raw_name_key FROM deleted_names ORDER BY 1').raw().all(),
    ops: () => listOutboxOps(index).map(({ sourceId, payload }) => [sourceId, payload.state]),
  }
}

test('archived, restored: each change once for the phone, and every archiving counted', async () => {
  const { post, stateOf, ops } = await startLibrary([recordingOf('memo-1')])
  // The empty string and the number are dropped without an error. 'unlisted' is kept although no
  // source lists it, and the reply tells which ids were used.
  expect(await post('state', { ids: ['memo-1', '', 5, 'unlisted'], state: 'trashed' })).toEqual({
    status: 200,
    body: { ok: true, ids: ['memo-1', 'unlisted'], state: 'trashed' },
  })
  expect(await post('memo-1/trash')).toEqual({
    status: 200,
    body: { ok: true, id: 'memo-1', state: 'trashed' },
  })
  // Two ids in the first request and one in the second make 3. The counter goes by the ids asked
  // for, so memo-1 counts twice, while the outbox below holds only one 'trashed' for it.
  expect(readTelemetryState().counters.trashActions).toBe(3)
  expect(['memo-1', 'unlisted'].map(stateOf)).toEqual(['trashed', 'trashed'])

  await post('memo-1/restore')
  // 'never-archived' has no state to clear, so restoring it adds nothing to the outbox.
  await post('state', { ids: ['unlisted', 'never-archived'], state: 'active' })
  expect(['memo-1', 'unlisted'].map(stateOf)).toEqual(['active', 'active'])
  expect(ops()).toEqual([
    ['memo-1', 'trashed'],
    ['unlisted', 'trashed'],
    ['memo-1', 'active'],
    ['unlisted', 'active'],
  ])
  expect(readTelemetryState().counters.trashActions).toBe(3)
})

test('what is deleted for good is remembered by its names, which a restore forgets', async () => {
  const { index, post, stateOf, tombstones } = await startLibrary([
    recordingOf('memo-1', { title: 'Quay' }),
    recordingOf('memo-2', { originalRelativePath: 'In/New Tune.m4a' }),
    recordingOf('memo-3'),
    recordingOf('phone:1', { title: 'Stage' }),
  ])
  withoutOutboxEmission(() => void updateUserTitle(index, 'memo-1', 'Harbour Lights', 'Quay'))
  const ids = ['memo-1', 'memo-2', 'memo-3', 'phone:1', 'unlisted']
  expect(await post('state', { ids, state: 'deleted' })).toEqual({
    status: 200,
    body: { ok: true, ids, state: 'deleted' },
  })
  expect(ids.map(stateOf)).toEqual(ids.map(() => 'deleted'))
  // Each row holds the shown title and then the recording's own name, both in lower case. memo-1
  // has a user title, so its two differ; memo-2 has no title and takes both from its file name
  // without the extension. memo-3 is given no name, and phone:1 and 'unlisted' leave no row
  // either, yet all five are deleted.
  expect(tombstones()).toEqual([
    ['memo-1', 'harbour lights', 'quay'],
    ['memo-2', 'new tune', 'new tune'],
  ])

  await post('memo-1/restore')
  await post('state', { ids: ['memo-2'], state: 'active' })
  expect([stateOf('memo-1'), stateOf('memo-2'), tombstones()]).toEqual(['active', 'active', []])
  expect(await post('memo-1/delete')).toMatchObject({ body: { id: 'memo-1', state: 'deleted' } })
  // Deleting memo-1 again remembers its names again, while those of memo-2 stay forgotten: one
  // row.
  expect(tombstones()).toHaveLength(1)
})

// The rows hold the path, the body, the status and the error. The id 'take:' passes for a take, as
// its 404 in place of a 403 shows, but it is only the beginning of take:1 and must not match it.
test.each([
  ['state', { ids: ['', 5, null], state: 'trashed' }, 400, 'ids must be a non-empty array of strings'],
  ['state', { ids: ['memo-1'], state: 'gone' }, 400, "state must be 'trashed', 'active', or 'deleted'"],
  ['other/trash', undefined, 404, 'Recording not found'],
  // Half an id could name another recording than was meant.
  ['memo/trash', undefined, 404, 'Recording not found'],
  ['memo/delete', undefined, 404, 'Recording not found'],
  [`${encodeURIComponent('take:')}/trash-file`, undefined, 404, 'Recording not found'],
  ['other/restore', undefined, 404, 'Recording not found'],
  ['other/delete', undefined, 404, 'Recording not found'],
])('%s refuses %j', async (path, body, status, error) => {
  const { post, ops } = await startLibrary([recordingOf('memo-1'), recordingOf('take:1')])
  expect(await post(path, body)).toEqual({ status, body: { error } })
  expect(ops()).toEqual([])
})

/** On a Mac, with a take whose file has a name that needs care in a script. */
async function startWithTake() {
  // String.raw keeps the backslash, which an ordinary string would drop before a space. The quotes
  // and the backslash test whether the name survives being put into a script.
  const path = join(WORKBENCH_TAKES_DIR, String.raw`"Quay" \ 2.m4a`)
  mkdirSync(WORKBENCH_TAKES_DIR, { recursive: true })
  writeFileSync(path, 'sound')
  // This file exists but lies outside the takes folder, which is what makes take:foreign different
  // from take:1.
  const foreign = join(WORKBENCH_HOME, 'shared.m4a')
  writeFileSync(foreign, 'sound')
  pretendPlatform('darwin')
  onTestFinished(() => pretendPlatform())
  // rec:1 points to the same file as take:1, so a refusal for it can only come from its id and not
  // from where the file lies.
  const library = await startLibrary([
    recordingOf('take:1', { resolvedBackupPath: path }),
    recordingOf('take:cloud'),
    recordingOf('take:foreign', { resolvedBackupPath: foreign }),
    recordingOf('rec:1', { resolvedBackupPath: path }),
  ])
  return { ...library, path }
}

test("a take's file goes to the Trash, and then the take", async () => {
  const standIns = useStandIns()
  const { post, stateOf, path } = await startWithTake()
  const facts = { parentSourceId: 'memo', recordedAt: '2026-10-22T10:00:00.000Z', inputName: null }
  const sound = { sampleRate: 48_000, channels: 1, durationSeconds: 12 }
  // Written beforehand, so that the take has a sidecar in which inTrash can be noted.
  writeTakeSidecar(WORKBENCH_TAKES_DIR, 'take:1', { ...facts, ...sound })
  expect(await post(`${encodeURIComponent('take:1')}/trash-file`)).toEqual({
    status: 200,
    body: { ok: true, id: 'take:1', state: 'deleted' },
  })
  expect(existsSync(path)).toBe(false)
  expect(existsSync(join(standIns.state, 'Trash', String.raw`"Quay" \ 2.m4a`))).toBe(true)
  expect(stateOf('take:1')).toBe('deleted')
  expect(readTakeSidecar(WORKBENCH_TAKES_DIR, 'take:1')?.inTrash).toBe(true)
})

test("what isn't this Mac's take, or can't be moved, stays where it is", async () => {
  const standIns = useStandIns()
  const { post, ops, path } = await startWithTake()
  const onlyTakes = 'Only a take can be moved to the Trash. Pellucrane never changes your Voice Memos.'
  // The kind of id is checked before the library is asked: 'memo' is listed nowhere and still gets
  // 403, not 404. Among the takes, take:2 isn't listed, take:cloud has no file, and the file of
  // take:foreign is outside the takes folder.
  for (const [id, status, error] of [
    ['rec:1', 403, onlyTakes],
    ['memo', 403, onlyTakes],
    ['take:2', 404, 'Recording not found'],
    ['take:cloud', 404, 'Audio file not found'],
    ['take:foreign', 404, 'Audio file not found'],
  ] as const) {
    expect(await post(`${id}/trash-file`), id).toEqual({ status, body: { error } })
  }
  // What the failing command wrote reaches the page as the error, without its closing line break.
  standIns.refuse('osascript', 'Not authorized to send Apple events to Finder. (-1743)\n')
  expect(await post('take:1/trash-file')).toEqual({
    status: 500,
    body: { error: 'Not authorized to send Apple events to Finder. (-1743)' },
  })
  pretendPlatform('linux')
  expect(await post('take:1/trash-file')).toEqual({
    status: 500,
    body: { error: 'Moving files to Trash is only available on macOS.' },
  })
  // After both failures the file is still in place and the outbox is empty, because the move comes
  // before any change to the index.
  expect([existsSync(path), ops()]).toEqual([true, []])
})
