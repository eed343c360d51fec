/*
 * Runs the title routes against a test server with five recordings, four of which are given the
 * user title Quay straight through the index. One recording is pushed alone, then all are resynced
 * with the setting off and on.
 */
import { expect, test } from 'vitest'
import { openServerIndex, recordingOf, startTestServer } from '../../../test/apiServer.ts'
import { updateUserTitle } from '../../database/titleSuggestions.ts'
import { writeSettings } from '../../settings/settings.ts'

test('titles stay out of Voice Memos, and it is told which ones would go there', async () => {
  const memo = (id: string, ZCUSTOMLABEL: string | null) =>
    recordingOf(id, { title: ZCUSTOMLABEL, rawMetadata: { ZCUSTOMLABEL } })
  const { send } = await startTestServer({
    recordings: [
      memo('memo', 'New Recording 2'),
      memo('there already', 'Quay'),
      memo('untitled', 'New Recording 3'),
      memo('nameless', null),
      recordingOf('import', { deviceId: 'import-folder', title: 'Old' }),
    ],
  })
  // untitled is left out, so its push falls back to the title it already has.
  const index = openServerIndex()
  for (const id of ['memo', 'there already', 'nameless', 'import']) updateUserTitle(index, id, 'Quay')
  const phoneSync = { result: 'skipped_disabled' }
  expect(await send('POST', '/api/recordings/untitled/sync-title')).toEqual({
    status: 200,
    body: { id: 'untitled', title: 'New Recording 3', phoneSync },
  })

  const nothing = { candidates: 0, attempted: 0, synced: 0, queued: 0, failed: 0, stoppedForAuth: false }
  expect((await send('POST', '/api/titles/resync')).body).toEqual({ disabled: true, ...nothing, items: [] })
  writeSettings({ syncTitlesToPhone: true })
  // Only memo counts: there already carries Quay, untitled has no user title, nameless has no
  // label and import belongs to an import folder. Its attempt is skipped, so synced, queued and
  // failed stay 0.
  expect((await send('POST', '/api/titles/resync')).body).toEqual({
    disabled: false,
    ...nothing,
    candidates: 1,
    attempted: 1,
    items: [{ sourceId: 'memo', title: 'Quay', ...phoneSync }],
  })
  expect((await send('GET', '/api/titles/sync-status')).body).toEqual({ jobs: {} })
})
