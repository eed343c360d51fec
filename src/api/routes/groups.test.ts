/*
 * Tests the group routes against a test server, and looks at the same index directly to compare
 * what is stored with what is answered. Most cases start from one suggested group with two
 * members. The refresh case builds a memo library instead, and breaks its database halfway to see
 * that the groups survive.
 */
import { writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { SONGS } from '../../../scripts/sample-library/songs.ts'
import { openServerIndex, startTestServer } from '../../../test/apiServer.ts'
import { makeMemoLibrary } from '../../../test/memoLibrary.ts'
import { storeSungTake } from '../../../test/sungTake.ts'
import { setRecordingState } from '../../database/recordingState.ts'
import { createSongGroups, getSongGroup, listSongGroups } from '../../database/songGroups.ts'
import { readTelemetryState } from '../../telemetry/counters.ts'
import { SYNCED_STORE_RECORDINGS_DIR, syncedStoreDbPath } from '../../voice-memos/syncedStore.ts'

/**
 * Starts without recordings, as the group is written straight into the index. The listed helper
 * asks the API, which leaves some groups out, while stored reads the row whatever its status.
 */
async function startWithGroup() {
  const { send } = await startTestServer({ recordings: [] })
  const index = openServerIndex()
  createSongGroups(index, [
    {
      id: 'grp_1',
      name: 'Harbour',
      status: 'suggested',
      members: [
        { sourceId: 'a', similarity: 0.5, addedBy: 'ai' },
        { sourceId: 'b', similarity: 0.9, addedBy: 'ai' },
      ],
    },
  ])
  const listed = async () => {
    const { body } = await send('GET', '/api/groups')
    return (body as { groups: { status: string }[] }).groups.map(({ status }) => status)
  }
  return { send, listed, stored: () => getSongGroup(index, 'grp_1') }
}

test('a dismissed group is listed no more, until it is confirmed', async () => {
  const { send, listed, stored } = await startWithGroup()
  expect(await listed()).toEqual(['suggested'])
  // The argument of toEqual is evaluated after the request has been answered, so stored() gives
  // the group as dismissed.
  expect(await send('POST', '/api/groups/grp_1/dismiss')).toEqual({ status: 200, body: { group: stored() } })
  expect(await listed()).toEqual([])
  // Works because dismissing keeps the row and changes its status.
  await send('POST', '/api/groups/grp_1/confirm')
  expect(await listed()).toEqual(['confirmed'])
})

test('a group gets the name and the members that the user gives it', async () => {
  const { send, stored } = await startWithGroup()
  // The route passes the name on with its spaces, so this also covers the trimming behind it.
  // Renaming doesn't confirm the group.
  expect(await send('PATCH', '/api/groups/grp_1', { name: '  Harbour Lights ' })).toMatchObject({
    body: { group: { name: 'Harbour Lights', status: 'suggested' } },
  })
  const members = await send('PUT', '/api/groups/grp_1/members', { memberIds: ['new', 'a', 'b'] })
  // Sent as new, a, b, the members come back by falling similarity: 0.9, 0.5, then null. The two
  // old ones keep their values but now count as added by the user.
  expect(members).toMatchObject({
    status: 200,
    body: {
      group: {
        members: [
          { sourceId: 'b', similarity: 0.9, addedBy: 'user' },
          { sourceId: 'a', similarity: 0.5, addedBy: 'user' },
          { sourceId: 'new', similarity: null, addedBy: 'user' },
        ],
      },
    },
  })
  // An empty list is valid, and leaves a group without members instead of deleting it.
  await send('PUT', '/api/groups/grp_1/members', { memberIds: [] })
  expect(stored()?.members).toEqual([])
})

test('the library is grouped when the window asks, and the answer comes also when that fails', async () => {
  await makeMemoLibrary(['verse', 'chorus', 'archived'])
  const { send } = await startTestServer()
  const index = openServerIndex()
  const lines = SONGS.flatMap((song) => song.lines).slice(0, 8)
  // All four get the same words, so that only their state can keep them apart: 'archived' is
  // trashed below, and 'gone' has no memo in the library.
  for (const id of ['verse', 'chorus', 'archived', 'gone']) storeSungTake(index, id, lines)
  setRecordingState(index, 'archived', 'trashed')
  const refresh = () => send('POST', '/api/groups/refresh')

  // Two runs at once must not leave two groups. One run removes none and creates the group, the
  // other removes that one and creates it again.
  const both = await Promise.all([refresh(), refresh()])
  // Either of them may be the first.
  expect(both.map(({ body }) => body)).toEqual(
    expect.arrayContaining(
      [0, 1].map((removed) => expect.objectContaining({ ok: true, removed, created: 1 })),
    ),
  )
  const groups = listSongGroups(index)
  expect(groups.map(({ members }) => members.map(({ sourceId }) => sourceId))).toEqual([['chorus', 'verse']])

  // Overwrites the memo database so that the next run fails. The answer is still 200 with the
  // earlier groups, and the counter reaches 3 because a failed run counts too.
  writeFileSync(syncedStoreDbPath(SYNCED_STORE_RECORDINGS_DIR), 'no database')
  expect(await refresh()).toEqual({ status: 200, body: { ok: true, removed: 0, created: 0, groups } })
  expect(readTelemetryState().counters.regroupRuns).toBe(3)
})

test('what is refused changes nothing', async () => {
  const { send, stored } = await startWithGroup()
  const before = stored()
  const noGroup = { status: 404, body: { error: 'Group not found' } }
  const refused = (error: unknown) => ({ status: 400, body: { error } })
  const noName = refused('name must be a non-empty string')
  const noMembers = refused('memberIds must be an array of strings')
  // The array body has no name field and is refused like a blank name. The doubled 'c' passes the
  // check for strings and fails later, in the database.
  for (const [method, path, body, answer] of [
    ['POST', 'grp_2/confirm', undefined, noGroup],
    ['POST', 'grp_2/dismiss', undefined, noGroup],
    ['PATCH', 'grp_2', { name: 'Quay' }, noGroup],
    ['PUT', 'grp_2/members', { memberIds: ['a'] }, noGroup],
    ['PATCH', 'grp_1', { name: '  ' }, noName],
    ['PATCH', 'grp_1', ['name'], noName],
    ['PUT', 'grp_1/members', { memberIds: ['a', 1] }, noMembers],
    ['PUT', 'grp_1/members', undefined, noMembers],
    ['PUT', 'grp_1/members', { memberIds: ['c', 'c'] }, refused(expect.stringContaining('UNIQUE'))],
  ] as const) {
    expect(await send(method, `/api/groups/${path}`, body), `${method} ${path}`).toEqual(answer)
  }
  // Matters most for the doubled member: the old members must still be there after a replacement
  // that failed midway.
  expect(stored()).toEqual(before)
})
