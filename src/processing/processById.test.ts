import { rmSync } from 'node:fs'
import { afterEach, expect, test } from 'vitest'
import { HEARD, installModels, makeMemoLibrary } from '../../test/memoLibrary.ts'
import { listSavedTexts } from '../database/savedTexts.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { modelFilePath } from '../runtime/models.ts'
import { whisperModel } from '../settings/env.ts'
import { processRecordingById } from './processById.ts'

afterEach(() => removeFolder(WORKBENCH_HOME))

const stored = (id: string) =>
  withIndex((index) => ({
    words: getTranscript(index, id),
    title: getTitleSuggestion(index, id)?.suggestedTitle,
    texts: listSavedTexts(index, id).map(({ text }) => text),
  }))

test('new words come in place of those the user wrote only once there are any, and a copy is kept', async () => {
  await makeMemoLibrary(['memo-10', 'memo-1'])
  withIndex((index) => {
    updateUserTranscript(index, 'memo-1', [{ t: 0, text: 'Mine' }])
    updateUserTitle(index, 'memo-1', 'My title')
  })
  const transcribe = () => processRecordingById('memo-1', { transcribeOnly: true })
  rmSync(modelFilePath(whisperModel()) ?? '')
  expect(await transcribe()).toMatchObject({
    sourceId: 'memo-1',
    titleOk: false,
    titleError: expect.stringMatching(/is not downloaded yet/),
    analysis: { contentStyle: 'Unknown', status: 'ready' },
  })
  expect(stored('memo-1')).toMatchObject({
    words: { text: 'Mine', transcribeBackend: 'user' },
    texts: ['Mine'],
  })

  installModels()
  expect(await transcribe()).toMatchObject({ titleOk: true, titleError: null })
  expect(stored('memo-1')).toMatchObject({ words: { text: HEARD }, title: 'My title', texts: ['Mine'] })
})
