/*
 * Follows one recording through a row of restores and checks after each which texts are kept.
 * Words typed by the user become a new saved text when they are replaced, while words from a
 * machine and words equal to the restored ones don't. The steps depend on each other, since the
 * numbers grow with each text that is kept.
 */
import { expect, test } from 'vitest'
import { openServerIndex, recordingOf, startTestServer } from '../../../test/apiServer.ts'
import { upsertTranscript } from '../../database/machineTranscripts.ts'
import { listSavedTexts, saveText } from '../../database/savedTexts.ts'
import { getTranscript } from '../../database/transcripts.ts'
import { updateUserTranscript } from '../../database/userTranscripts.ts'

const words = (text: string, chords?: string) => [{ t: 0, text, ...(chords && { chords }) }]

test('a saved text comes back, and the words it takes the place of become the next one', async () => {
  const { send } = await startTestServer({ recordings: [recordingOf('memo')] })
  const index = openServerIndex()
  // Saved without segments, so a restore has to make them from the lines of the text.
  saveText(index, 'memo', 'one\ntwo', [], '2026-05-01T10:00:00.000Z')
  const restore = (n: number) => send('POST', `/api/recordings/memo/saved-texts/${n}/restore`)
  const kept = () => listSavedTexts(index, 'memo').map(({ segments }) => segments)

  // What a machine heard can be had again.
  upsertTranscript(index, {
    sourceId: 'memo',
    text: 'heard',
    segments: words('heard'),
    sampleStartSeconds: 0,
    sampleSeconds: 30,
    isPartial: false,
    transcribeBackend: 'whisper',
    transcribeModel: 'small',
    status: 'ready',
    error: null,
  })
  const lines = [
    { t: 0, text: 'one' },
    { t: 0, text: 'two' },
  ]
  expect(await restore(1)).toMatchObject({
    status: 200,
    body: { id: 'memo', transcript: { segments: lines, userEdited: true, originalSegments: words('heard') } },
  })
  // The words are already those of text 1, so nothing is replaced and the list stays at one entry.
  await restore(1)
  expect(kept()).toEqual([[]])

  updateUserTranscript(index, 'memo', words('mine', 'Am'))
  await restore(1)
  expect(kept()).toEqual([[], words('mine', 'Am')])
  // Only the chords differ, which nobody could bring back either.
  updateUserTranscript(index, 'memo', words('mine', 'Em'))
  // Brings back Am while Em is in place, so Em becomes text 3 and text 2 stays where it is.
  await restore(2)
  expect(kept()).toEqual([[], words('mine', 'Am'), words('mine', 'Em')])
  expect(getTranscript(index, 'memo')?.segments).toEqual(words('mine', 'Am'))

  // Segments are left out of the list. Texts 2 and 3 read the same here, as only their chords
  // differ.
  expect(await send('GET', '/api/recordings/memo/saved-texts')).toMatchObject({
    body: {
      texts: [
        { n: 1, text: 'one\ntwo', savedAt: '2026-05-01T10:00:00.000Z' },
        { n: 2, text: 'mine', savedAt: expect.any(String) },
        { n: 3, text: 'mine' },
      ],
    },
  })
  expect(await restore(99)).toEqual({ status: 404, body: { error: 'That text is not here' } })
})
