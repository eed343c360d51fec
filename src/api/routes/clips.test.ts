/*
 * Drives the snippet route end to end on a real audio file made by ffmpeg. It first sends requests
 * that must be refused, then cuts one clip and checks the reply, the new recording and the tag
 * left on its parent.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openServerIndex, startTestServer } from '../../../test/apiServer.ts'
import { runFfmpeg } from '../../audio/runFfmpeg.ts'
import { getRecordingLabelsByIds } from '../../database/labels.ts'
import { updateUserTitle } from '../../database/titleSuggestions.ts'
import { updateUserTranscript } from '../../database/userTranscripts.ts'
import { WORKBENCH_TAKES_DIR } from '../../filesystem/paths.ts'
import { writeTakeSidecar } from '../../takes/sidecar.ts'

test('a part of a recording becomes a track of its own, there at once', async () => {
  mkdirSync(WORKBENCH_TAKES_DIR, { recursive: true })
  // A generated tone of 8 seconds, so the test needs no audio file of its own.
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=8', join(WORKBENCH_TAKES_DIR, 'rec-1.m4a')])
  // The months of Date count from 0, so this is local noon on March 1, which the clip's title
  // shows as 3/1/26.
  writeTakeSidecar(WORKBENCH_TAKES_DIR, 'rec:1', {
    parentSourceId: null,
    recordedAt: new Date(2026, 2, 1, 12).toISOString(),
    inputName: null,
    sampleRate: 48_000,
    channels: 1,
    durationSeconds: 8,
  })
  const { send } = await startTestServer()
  const index = openServerIndex()
  updateUserTitle(index, 'rec:1', 'Quay')
  // The two segments lie on either side of the cut at 4 seconds, so just the one at 5 may be
  // inherited.
  updateUserTranscript(index, 'rec:1', [
    { t: 1, text: 'before' },
    { t: 5, text: 'inside' },
  ])
  const cut = (id: string, range = '') => send('POST', `/api/recordings/${id}/snippet${range}`)
  const refused = (status: number, error: string) => ({ status, body: { error } })
  expect(await cut('rec:1')).toEqual(
    refused(400, 'startSeconds and endSeconds are required to cut a snippet'),
  )
  expect(await cut('rec:1', '?startSeconds=1&endSeconds=1.5')).toEqual(
    refused(400, 'A shared part must be at least 1s'),
  )
  // Half an id would mark another recording as mined.
  expect(await cut('rec', '?startSeconds=1&endSeconds=4')).toEqual(refused(404, 'Recording not found'))

  // The end lies far past the recording and is pulled back to 8, which leaves a clip of 8 - 4 = 4
  // seconds.
  const { status, body } = await cut('rec:1', '?startSeconds=4&endSeconds=600')
  expect({ status, body }).toMatchObject({
    status: 200,
    body: { ok: true, startSeconds: 4, endSeconds: 8, streamCopied: true, inheritedSegments: 1 },
  })
  const { id } = body as { id: string }
  expect((await send('GET', `/api/recordings/${id}`)).body).toMatchObject({
    title: 'clip from "Quay" | 3/1/26',
    durationSeconds: 4,
    tags: ['Keepers'],
    transcript: { text: 'inside' },
    snippetOf: { parentId: 'rec:1', parentTitle: 'Quay' },
  })
  // The parent is marked as mined, while the clip got the Keepers tag above.
  expect(getRecordingLabelsByIds(index, ['rec:1']).get('rec:1')?.tags).toEqual(['Mined'])
})
