import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { HEARD, installModels, makeMemoLibrary, TITLE } from '../../test/memoLibrary.ts'
import { runFfmpeg } from '../audio/runFfmpeg.ts'
import { listSavedTexts } from '../database/savedTexts.ts'
import { upsertSyncedTranscript } from '../database/syncedTranscripts.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { setTypedWords } from '../database/typedWords.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_HOME, WORKBENCH_TAKES_DIR } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { modelFilePath } from '../runtime/models.ts'
import { whisperModel } from '../settings/env.ts'
import type { TranscriptSegment } from '../shared/transcript.ts'
import { analyzeRecordingById, processRecordingById } from './processById.ts'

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

test('a recording whose words were cleared on another device gets new ones when they are asked for', async () => {
  await makeMemoLibrary(['memo-1'])
  withIndex((index) => {
    const typed = updateUserTranscript(index, 'memo-1', [{ t: 0, text: 'Mine' }])
    upsertSyncedTranscript(index, { ...typed, text: '', segments: [] }, { force: true })
  })
  await processRecordingById('memo-1')
  expect(stored('memo-1').words?.text).toBe(HEARD)
})

test('a title typed after a new one was asked for stands', async () => {
  await makeMemoLibrary(['memo-1'])
  const type = (title: string) => withIndex((index) => updateUserTitle(index, 'memo-1', title))
  type('Old name')
  const retitled = processRecordingById('memo-1')
  type('Mine')
  expect(await retitled).toMatchObject({ suggestedTitle: 'Mine', titleUserEdited: true, titleOk: true })
  expect(await processRecordingById('memo')).toMatchObject({ suggestedTitle: expect.stringContaining(TITLE) })
})

test('what was recorded in the app can be listened to on a Mac without Voice Memos', async () => {
  mkdirSync(WORKBENCH_TAKES_DIR, { recursive: true })
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=1', join(WORKBENCH_TAKES_DIR, 'rec-1.m4a')])
  expect(await analyzeRecordingById('rec:1')).toMatchObject({ sourceId: 'rec:1', status: 'ready' })
})

test('heard words that got chords give way to new ones below typed words, too', async () => {
  await makeMemoLibrary(['memo-1'])
  const edit = (segments: TranscriptSegment[]) =>
    withIndex((index) => updateUserTranscript(index, 'memo-1', segments))
  withIndex((index) => setTypedWords(index, 'memo-1', [{ t: 0, text: 'Typed' }]))
  edit([{ t: 0, text: 'Typed' }])
  const transcribe = () => processRecordingById('memo-1', { transcribeOnly: true })
  await transcribe()
  const { segments = [] } = stored('memo-1').words ?? {}
  edit(segments.map((line) => (line.text === HEARD ? { ...line, chords: 'Am' } : line)))
  await transcribe()
  const { words, texts } = stored('memo-1')
  expect(words?.segments).toEqual(segments)
  expect(texts).toEqual(['Typed', words?.text])
})
