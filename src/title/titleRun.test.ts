/*
 * Runs title suggestion from sound file to database, with tiny made-up speech and title models
 * whose output is known beforehand. A test makes a take, puts into the index what should be there
 * already, runs once or more, and reads back the words, the title and the saved texts. Changes
 * that a user makes during a run are played through the step callback, which fires between the
 * stages of the work. The model files serve the whole file, so a test that moves one has to put it
 * back.
 */
import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { embedTranscript, writeMemoFile } from '../../scripts/sample-library/memoFile.ts'
import { SAMPLE_RATE } from '../../scripts/sample-library/sounds.ts'
import { recordingOf } from '../../test/apiServer.ts'
import { writeSpeechModel } from '../../test/models/speechModel.ts'
import { writeTitleModel } from '../../test/models/titleModel.ts'
import { getAnalysis, upsertAnalysis } from '../database/analyses.ts'
import { upsertTranscript } from '../database/machineTranscripts.ts'
import { listSavedTexts } from '../database/savedTexts.ts'
import { upsertSyncedTranscript } from '../database/syncedTranscripts.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { setTypedWords } from '../database/typedWords.ts'
import { updateUserTranscript, withdrawTranscript } from '../database/userTranscripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { modelFilePath } from '../runtime/models.ts'
import { RunControl } from '../runtime/runControl.ts'
import type { ContentStyle } from '../shared/contentStyles.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { unloadLocalTitleModel } from './askTitleModel.ts'
import type { TitleItemOptions, TitleItemStep } from './suggestOne.ts'
import { localTitleModelStatus } from './titleModelFile.ts'
import { runTitleSuggestions } from './titleRun.ts'

/**
 * The speech model says these two lines at 0 and 2 seconds of what it is given, whatever the sound
 * is. Tests compare stored words with them joined by a line break.
 */
const HEARD = ['We walked down to the river', 'and nobody knew our names']
const TITLE = 'Down to the river in May'

const folder = makeTempFolder('title-run-test-')
const titleModel = localTitleModelStatus().path

beforeAll(() => {
  const speechModel = modelFilePath('tiny') ?? ''
  mkdirSync(dirname(speechModel), { recursive: true })
  const [first = '', second = ''] = HEARD
  writeSpeechModel(speechModel, [
    { from: 0, to: 2, text: first },
    { from: 2, to: 4, text: second },
  ])
  // The title and the category that the model answers with. The first test looks for both in the
  // index.
  writeTitleModel(titleModel, [TITLE, 'Song Sketch'])
})
beforeEach(() => void vi.stubEnv('WHISPER_MODEL', 'tiny'))
afterAll(async () => {
  await unloadLocalTitleModel()
  removeFolder(folder)
})

/**
 * Counts up through the whole file, so no two takes share an id and no test reads rows that
 * another left behind.
 */
let made = 0

/**
 * The content style stored here steers the run: it decides, for one, whether the words that Voice
 * Memos wrote down are used.
 */
const analyse = (sourceId: string, contentStyle: ContentStyle) =>
  withIndex((index) =>
    upsertAnalysis(index, {
      sourceId,
      contentStyle,
      confidence: 1,
      evidenceJson: '{}',
      description: null,
      analyzerVersion: '1',
      status: 'ready',
      error: null,
    }),
  )

/** A recording of a steady tone after some silence. */
async function makeTake({
  style = 'Sung' as ContentStyle,
  title = 'New Recording 4',
  seconds = 6,
  quiet = 0,
} = {}) {
  const sourceId = `memo-${++made}`
  const resolvedBackupPath = join(folder, `${sourceId}.m4a`)
  // With 9 seconds and 4 of them quiet, the first 4 × SAMPLE_RATE samples are 0 and the rest are
  // tone. 6283 is about 2π × 1000, so the sine goes round some 1000 times a second, at a height of
  // 9000 out of the 32767 that 16 bits can hold.
  const tone = Int16Array.from({ length: seconds * SAMPLE_RATE }, (_, sample) =>
    sample < quiet * SAMPLE_RATE ? 0 : 9000 * Math.sin((6283 * sample) / SAMPLE_RATE),
  )
  await writeMemoFile(resolvedBackupPath, tone, 'm4a')
  analyse(sourceId, style)
  // In the title, the day is that of whoever reads it.
  const recordedAt = new Date(2026, 2, 1, 12).toISOString()
  // Months count from 0, so recordedAt is noon on March 1 by the local clock. The "Mar 1" in the
  // title of a take with unclear words comes from it.
  return recordingOf(sourceId, { title, recordedAt, durationSeconds: seconds, resolvedBackupPath })
}

/**
 * The options come last, so a test can ask for one window with fullTranscript: false. Without
 * force, a take that is already done is not queued.
 */
const run = (take: VoiceMemoRecord, options: TitleItemOptions = {}) =>
  runTitleSuggestions({ recordings: [take], fullTranscript: true, ...options })

/**
 * Words and title are null where no row exists. The texts are the copies kept of edited words that
 * a run replaced.
 */
const stored = ({ sourceId }: VoiceMemoRecord) =>
  withIndex((index) => ({
    words: getTranscript(index, sourceId),
    title: getTitleSuggestion(index, sourceId),
    texts: listSavedTexts(index, sourceId).map(({ text }) => text),
  }))

/** Words that an earlier version heard in the whole take, one line a second. */
const storeLines = ({ sourceId }: VoiceMemoRecord, lines: readonly string[]) =>
  withIndex((index) =>
    upsertTranscript(index, {
      sourceId,
      text: lines.join('\n'),
      segments: lines.map((text, t) => ({ t, text })),
      speechKind: 'lyrics',
      sampleStartSeconds: 0,
      sampleSeconds: lines.length,
      isPartial: false,
      transcribeBackend: 'older',
      transcribeModel: 'small',
      status: 'ready',
      error: null,
    }),
  )

/**
 * All of the text goes into one segment at 0, even when it has several lines.
 */
const typeWords = ({ sourceId }: VoiceMemoRecord, text: string) =>
  withIndex((index) => updateUserTranscript(index, sourceId, [{ t: 0, text }]))
const typeTitle = ({ sourceId }: VoiceMemoRecord, title: string) =>
  withIndex((index) => updateUserTitle(index, sourceId, title))

/** Does something the first time a take reaches a step, as a user or another process would meanwhile. */
function at(step: TitleItemStep['step'], work: () => void) {
  // Set before the work is done, so that the work happens once even if the step is reported again.
  // The work is synchronous: its change is in the index before the callback returns to the run.
  let isDone = false
  return (reached: TitleItemStep) => {
    if (reached.step !== step || isDone) return
    isDone = true
    work()
  }
}

test('a take gets its words and its title, timed from its start, and is left alone from then on', async () => {
  // Four seconds of silence, then five of tone. The model's first line starts at 0 in the sound it
  // hears but is stored near 3.85, so about 0.15 seconds before the tone are kept and the length
  // of the cut is added back to the times.
  const take = await makeTake({ seconds: 9, quiet: 4 })
  const steps: string[] = []
  const result = await run(take, { onItemStep: ({ step }) => steps.push(step) })
  expect(result).toMatchObject({ okCount: 1, failedCount: 0, queued: 1, titledIds: [take.sourceId] })
  expect(steps).toEqual(['preparing', 'transcribing', 'titling'])
  const { words, title } = stored(take)
  expect(words).toMatchObject({
    text: HEARD.join('\n'),
    speechKind: 'lyrics',
    sampleStartSeconds: 0,
    sampleSeconds: 9,
    isPartial: false,
    transcribeBackend: 'whisper_cpp',
  })
  // The silence before was cut off.
  expect(words?.segments[0]?.t).toBeCloseTo(3.85, 1)
  expect(title).toMatchObject({ suggestedTitle: TITLE, status: 'ready', transcript: HEARD.join('\n') })
  expect(withIndex((index) => getAnalysis(index, take.sourceId)?.suggestedCategory)).toBe('Song Sketch')
  // The take now has both words and a title, so listDoneIds names it and the run leaves it out.
  expect(await run(take)).toMatchObject({ queued: 0, okCount: 0 })
})

test('a take that was renamed before anybody heard it gets its words and keeps its name', async () => {
  const take = await makeTake()
  typeTitle(take, 'Harbour Lights')
  // A title alone does not make a take done, since listDoneIds also asks for words. That is why
  // this one is queued without force.
  expect(await run(take)).toMatchObject({ queued: 1, okCount: 1 })
  const { words, title } = stored(take)
  expect([words?.text, title?.suggestedTitle]).toEqual([HEARD.join('\n'), 'Harbour Lights'])
  expect(await run(take)).toMatchObject({ queued: 0 })
})

test('of a long take one window is enough for a title, but not for its words', async () => {
  const take = await makeTake({ seconds: 60 })
  await run(take, { fullTranscript: false })
  // The window covers seconds 9 to 54 of 60. isPartial records that the rest was not heard.
  expect(stored(take).words).toMatchObject({ sampleStartSeconds: 9, sampleSeconds: 45, isPartial: true })
  // reuseTranscript does not hold the run to a partial transcript: the whole take was asked for,
  // so it is listened to again.
  await run(take, { force: true, reuseTranscript: true })
  const whole = { sampleStartSeconds: 0, sampleSeconds: 60, isPartial: false }
  expect(stored(take).words).toMatchObject(whole)
  // Nor does a window ever take the place of the whole.
  await run(take, { fullTranscript: false, force: true })
  expect(stored(take).words).toMatchObject(whole)

  const other = await makeTake({ seconds: 60 })
  // Complete words arrive while the window is being heard. They outrank it, and the title has to
  // be made from them and not from what this run heard.
  const onItemStep = at('transcribing', () => storeLines(other, ['heard meanwhile']))
  await run(other, { fullTranscript: false, onItemStep })
  expect(stored(other)).toMatchObject({
    words: { text: 'heard meanwhile' },
    title: { transcript: 'heard meanwhile' },
  })
})

test('a window of a take whose length nobody knows is not taken for all of it', async () => {
  // With no length to go by, the window is 30 seconds and has to be marked as partial. Were it
  // taken for the whole, the run after it would reuse it and the last 10 seconds would never be
  // heard.
  const take = { ...(await makeTake({ seconds: 40 })), durationSeconds: null }
  await run(take, { fullTranscript: false })
  expect(stored(take).words).toMatchObject({ sampleSeconds: 30, isPartial: true })
  await run(take, { force: true, reuseTranscript: true })
  expect(stored(take).words?.sampleSeconds).toBeCloseTo(40, 0)
})

// Only the first case takes over the words found in the sound file: it is spoken and has three of
// them. Two words are too few, and a song is transcribed by the speech model even with three.
test.each([
  ['three words', 'Spoken', ['call', 'Velka', 'tomorrow'], 'apple-voice-memos'],
  ['two words', 'Spoken', ['call', 'Velka'], 'whisper_cpp'],
  ['a song', 'Sung', ['call', 'Velka', 'tomorrow'], 'whisper_cpp'],
] as const)('what Voice Memos wrote down: %s', async (_, style, texts, backend) => {
  const take = await makeTake({ style })
  // Each word starts on its own full second and lasts half of one, so the third runs from 2 to
  // 2.5.
  const words = texts.map((text, at) => ({ text, start: at, end: at + 0.5 }))
  embedTranscript(take.resolvedBackupPath ?? '', words, 0.5, 'inline')
  await run(take)
  expect(stored(take).words?.transcribeBackend).toBe(backend)
})

test('words that are there are judged again, and a loop among them is shortened, which makes no words of it', async () => {
  const take = await makeTake()
  // Eight equal lines, one a second. The first two stay with their times 0 and 1, the words count
  // as hallucinated, and the title falls back to the style and the day.
  storeLines(take, Array(8).fill('down by the river'))
  // The first round is queued because there is no title yet, the second because it is forced. The
  // second meets words that are already shortened and must come to the same result. The backend
  // stays "older" in both, which shows that nothing was transcribed anew.
  for (const options of [{}, { force: true, reuseTranscript: true }]) {
    await run(take, options)
    expect(stored(take)).toMatchObject({
      words: {
        text: 'down by the river\ndown by the river',
        segments: [{ t: 0 }, { t: 1 }],
        speechKind: 'hallucinated',
        transcribeBackend: 'older',
      },
      title: { suggestedTitle: 'Vocal take, words unclear — Mar 1' },
    })
  }
})

test('a name that the take came with stays until its user asks again', async () => {
  const take = await makeTake({ title: 'Second Hand Coat' })
  // Force alone is not the user asking for a new name. The take counts as ok, but its title row
  // only says that it was skipped.
  expect(await run(take, { force: true })).toMatchObject({ okCount: 1 })
  expect(stored(take).title).toMatchObject({ status: 'skipped_semantic', suggestedTitle: null })
  // A skipped title counts as settled, so later runs pass the take by.
  expect(await run(take)).toMatchObject({ queued: 0 })
  // Force together with reuseTranscript is how a user's own request for a new title looks to the
  // run, and it overrides the name that the take came with.
  await run(take, { force: true, reuseTranscript: true })
  expect(stored(take).title).toMatchObject({ status: 'ready', suggestedTitle: TITLE })
})

test('a clip is called after what it was cut from only until it has a title', async () => {
  // The id is replaced after makeTake has stored the analysis, so that row belongs to the memo's
  // id and not to the clip's.
  const clip = { ...(await makeTake({ title: 'clip from "Low tide" | 3/1/26' })), sourceId: 'snip:1' }
  // The same options left "Second Hand Coat" without a suggestion. A name that only says what the
  // clip was cut from is not kept in that way.
  await run(clip, { force: true })
  expect(stored(clip).title).toMatchObject({ status: 'ready', suggestedTitle: TITLE })
})

test('a title asked for while a long run had yet to get there stands', async () => {
  const take = await makeTake({ title: 'Second Hand Coat' })
  const control = new RunControl()
  control.pause()
  // The takes are picked before the first checkpoint, where this run then waits. It still has the
  // take on its list when the other two runs have finished with it.
  const longRun = run(take, { control })
  await run(take, { force: true })
  await run(take, { force: true, reuseTranscript: true })
  control.resume()
  // The long run reaches the take last and without force. It must not turn the ready title back
  // into a skipped one because of the incoming name.
  expect(await longRun).toMatchObject({ okCount: 1 })
  expect(stored(take).title).toMatchObject({ status: 'ready', suggestedTitle: TITLE })
})

test.each(['transcribing', 'titling'] as const)('a title typed at "%s" stands', async (step) => {
  const take = await makeTake()
  typeTitle(take, 'Old name')
  // replacedTitle is the row that the user agreed to lose, here "Old name". By the time the new
  // title is stored the row says "Mine", which is not what was agreed to, so it stays.
  const result = await run(take, {
    force: true,
    replacedTitle: stored(take).title,
    onItemStep: at(step, () => typeTitle(take, 'Mine')),
  })
  expect(result).toMatchObject({ okCount: 1, failedCount: 0 })
  expect(stored(take).title).toMatchObject({ suggestedTitle: 'Mine', userEdited: true })
  // The typed title stands, but its row still takes up the words that were heard in this run.
  expect(stored(take).title?.transcript).toBe(HEARD.join('\n'))

  // Force without replacedTitle never overwrites a title that the user typed. The next run passes
  // the current row and so may replace it.
  await run(take, { force: true })
  expect(stored(take).title?.suggestedTitle).toBe('Mine')
  await run(take, { force: true, reuseTranscript: true, replacedTitle: stored(take).title })
  expect(stored(take).title?.suggestedTitle).toBe(TITLE)
})

test('edited words are kept before a forced run replaces them, and stand when they were edited during it', async () => {
  const take = await makeTake()
  await run(take)
  typeWords(take, 'as I sang it')
  await run(take, { force: true })
  // The second forced run replaces words that were heard, not edited, so it adds no further copy
  // to the texts.
  await run(take, { force: true })
  expect(stored(take)).toMatchObject({ words: { text: HEARD.join('\n') }, texts: ['as I sang it'] })

  typeWords(take, 'once more')
  // "once more" is there when the run starts and "and better" when it wants to store what it
  // heard. Since the run then replaces nothing, it keeps no copy either, and the texts stay as
  // they were.
  const options = { force: true, onItemStep: at('transcribing', () => typeWords(take, 'and better')) }
  await run(take, options)
  expect(stored(take)).toMatchObject({
    words: { text: 'and better', userEdited: true },
    title: { transcript: 'and better' },
    texts: ['as I sang it'],
  })
})

test('words that the user clears while a forced run listens stay cleared, whatever comes of it', async () => {
  const take = await makeTake()
  // It has the same source id but a path with no file, so a run on it fails and touches the same
  // rows.
  const gone = { ...take, resolvedBackupPath: join(folder, 'gone.m4a') }
  const clear = () => withIndex((index) => withdrawTranscript(index, take.sourceId))
  // The first case ends with words to store, the second with a failure to store. Neither may bring
  // back a row that the user cleared in the meantime.
  for (const [recording, step] of [[take, 'transcribing'] as const, [gone, 'preparing'] as const]) {
    storeLines(take, ['down by the river'])
    await run(recording, { force: true, onItemStep: at(step, clear) })
    expect(stored(take).words).toBeNull()
  }
})

test('a take is called by the words that its user wrote, few or repeated as they may be', async () => {
  const take = await makeTake({ seconds: 40 })
  // The same phrase eight times would be cut to two lines and called hallucinated if a model had
  // heard it. Typed by the user it is taken at its word and gives a proper title.
  typeWords(take, Array(8).fill('hold on').join('\n'))
  await run(take, { force: true })
  expect(stored(take)).toMatchObject({
    title: { suggestedTitle: TITLE },
    words: { transcribeBackend: 'user' },
  })
})

test('what is heard goes below words typed before the recording, and one window never replaces it', async () => {
  const take = await makeTake({ seconds: 60 })
  // Typed words are stored twice: as those that belong to the time before the recording, and as
  // the transcript shown now. The run needs the first to know what to put above the words it
  // hears.
  withIndex((index) => setTypedWords(index, take.sourceId, [{ t: 0, text: 'typed' }]))
  typeWords(take, 'typed')
  await run(take, { suggestTitle: false })
  const whole = stored(take)
  // An empty line parts the typed words from the heard ones. HEARD comes twice because Whisper
  // works through 60 seconds in two stretches of 30, and the model says its lines in each. No copy
  // goes to the texts, as the typed words are still there.
  expect(whole).toMatchObject({
    words: { text: ['typed', '', ...HEARD, ...HEARD].join('\n') },
    title: null,
    texts: [],
  })
  // Even when forced, a window would lose part of the whole, so every stored value has to be equal
  // to what it was.
  await run(take, { suggestTitle: false, fullTranscript: false, force: true })
  expect(stored(take)).toEqual(whole)
})

test('a take is called by the words typed before it when no others are heard', async () => {
  // A take is 6 seconds long unless told otherwise, so 6 quiet ones leave no tone at all and
  // nothing to hear.
  const take = await makeTake({ style: 'Guitar', quiet: 6 })
  withIndex((index) => setTypedWords(index, take.sourceId, [{ t: 0, text: 'typed' }]))
  typeWords(take, 'typed')
  await run(take)
  expect(stored(take)).toMatchObject({
    words: { text: 'typed' },
    title: { suggestedTitle: TITLE, transcript: 'typed' },
  })
})

test('a copy is kept also of words that the phone’s user typed over a failure', async () => {
  const take = await makeTake()
  await run({ ...take, resolvedBackupPath: join(folder, 'gone.m4a') })
  const { words } = stored(take)
  if (!words) throw new Error('No failure was stored')
  const typed = { text: 'typed', segments: [{ t: 0, text: 'typed' }], userEdited: true }
  // The row keeps the status and the error of the failure and only gets new text. Whether a copy
  // is kept must therefore depend on the edit and not on the status.
  withIndex((index) => upsertSyncedTranscript(index, { ...words, ...typed }))
  await run(take, { force: true })
  expect(stored(take)).toMatchObject({ words: { text: HEARD.join('\n') }, texts: ['typed'] })
})

test('a take that cannot be heard has failed, which costs it neither its words nor its title', async () => {
  const take = await makeTake()
  const gone = { ...take, resolvedBackupPath: join(folder, 'gone.m4a') }
  const message = `Audio not found: ${gone.resolvedBackupPath}`
  const result = await run(gone)
  expect([result.failedCount, result.errorBySourceId.get(take.sourceId)]).toEqual([1, message])
  // The 6 seconds come from the recording's own data, since there was no sound to measure.
  const failure = { status: 'failed', error: message, transcribeBackend: 'whisper_local', sampleSeconds: 6 }
  expect(stored(take)).toMatchObject({
    words: { ...failure, text: '' },
    title: { ...failure, transcript: null },
  })

  // A failed take is not done, so a run without force takes it up again once the file can be read.
  await run(take)
  // With good rows in place the failure is told only in the run's result, and the rows stay as
  // they are.
  await run(gone, { force: true })
  expect(stored(take)).toMatchObject({
    words: { text: HEARD.join('\n'), status: 'ready' },
    title: { suggestedTitle: TITLE, status: 'ready' },
  })
})

test.each(['preparing', 'transcribing'] as const)(
  'a run cancelled at "%s" leaves no failure',
  async (step) => {
    // The second take shows that a cancel ends the whole run. It counts as queued, but no item is
    // ever reported for it.
    const [take, next] = [await makeTake(), await makeTake()]
    const control = new RunControl()
    const progress: string[] = []
    const result = await runTitleSuggestions({
      recordings: [take, next],
      control,
      onItemStep: at(step, () => control.cancel()),
      onProgress: ({ phase }) => progress.push(phase),
    })
    expect(result).toMatchObject({ cancelled: true, okCount: 0, failedCount: 0, queued: 2 })
    // "done" is sent after a cancel too, so whoever follows the progress is not left waiting.
    expect(progress).toEqual(['start', 'done'])
    expect(stored(take)).toEqual({ words: null, title: null, texts: [] })
  },
)

test('a title that fails leaves the words and the title before it; one that lacks its model leaves the take to a later run', async () => {
  const take = await makeTake()
  // A model that is still loaded could answer without its file, so it is unloaded before the file
  // is moved.
  await unloadLocalTitleModel()
  renameSync(titleModel, `${titleModel}.away`)
  const missing = await run(take)
  expect(missing.errorBySourceId.get(take.sourceId)).toBe("The title model isn't downloaded yet.")
  // A missing model leaves no title row, only an error in the result. A row that says "failed" is
  // kept for a model that is there and does not work, as below.
  expect(stored(take)).toMatchObject({ words: { status: 'ready' }, title: null })

  writeFileSync(titleModel, 'no model')
  await run(take)
  expect(stored(take)).toMatchObject({
    words: { status: 'ready' },
    title: { status: 'failed', transcript: HEARD.join('\n'), error: expect.stringContaining('model') },
  })
  // Puts the good model over the broken file. The run after it needs no force, because a failed
  // title does not count as done.
  renameSync(`${titleModel}.away`, titleModel)
  await run(take)
  expect(stored(take).title?.suggestedTitle).toBe(TITLE)

  await unloadLocalTitleModel()
  renameSync(titleModel, `${titleModel}.away`)
  writeFileSync(titleModel, 'no model')
  // The forced run fails on the broken model, and the title from before has to outlive that.
  expect(await run(take, { force: true })).toMatchObject({ failedCount: 1 })
  expect(stored(take).title).toMatchObject({ status: 'ready', suggestedTitle: TITLE })
  // The path is shared by the whole file, so the working model goes back at the end.
  renameSync(`${titleModel}.away`, titleModel)
})
