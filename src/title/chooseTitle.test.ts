/*
 * Checks which title `chooseTitle` settles on, and whether it comes from the refrain, the model or
 * a fallback. The tests steer the model with shared state: `answer` is what it says next, `asked`
 * collects the requests it got, and the file at `path` decides whether it counts as there. Before
 * each test the file and the backend are set up again, so a test may delete the file; `answer` and
 * `asked` keep what the test before left in them.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { recordingOf } from '../../test/apiServer.ts'
import { logger } from '../diagnostics/logger.ts'
import type { SpeechKind } from '../shared/transcript.ts'
import { collapseRepeatedLines } from '../transcription/repeatedLines.ts'
import type { Take } from '../transcription/take.ts'
import { assessTranscriptQuality } from '../transcription/transcriptQuality.ts'
import { setLocalTitleBackend, titleModelUnloadDeadline, unloadLocalTitleModel } from './askTitleModel.ts'
import { chooseTitle } from './chooseTitle.ts'
import { inProcessTitleBackend } from './inProcessTitleBackend.ts'
import { cleanTitle } from './reply.ts'
import type { TitleModelRequest } from './titleBackend.ts'
import { localTitleModelStatus } from './titleModelFile.ts'

const { path } = localTitleModelStatus()
const asked: TitleModelRequest[] = []
let answer = ''

beforeEach(() => {
  mkdirSync(dirname(path), { recursive: true })
  // It's enough that the file exists: the `title` below answers without opening it.
  writeFileSync(path, 'a model')
  // Only `title` is replaced. `ask` and `unload` stay those of the real backend, whose `unload`
  // has nothing to release as long as no model was loaded.
  setLocalTitleBackend({
    ...inProcessTitleBackend,
    async title(request) {
      asked.push(request)
      const usage = { latencyMs: 1, inputTokens: 1, outputTokens: 1, estimatedCostUsd: 0, rawResponse: '' }
      return { title: answer, category: 'Lyric', provider: 'local', model: 'model', ...usage }
    },
  })
})
afterAll(async () => {
  await unloadLocalTitleModel()
  setLocalTitleBackend(null)
})

/**
 * Months count from zero, so 4 is May. Noon by the local clock is far from both ends of the day,
 * which keeps the date in the titles at May 1.
 */
const sung: Take = {
  ...recordingOf('memo', { recordedAt: new Date(2026, 4, 1, 12).toISOString() }),
  resolvedBackupPath: '/memo.m4a',
  fullTranscript: true,
  hints: { backgroundVoice: false, contentStyle: 'Sung', heard: 'sung with guitar' },
  edition: 'music',
}
/**
 * Differs in nothing but the edition, so whatever comes out differently for the same words is due
 * to that.
 */
const atWork: Take = { ...sung, edition: 'work' }

const wordsOf = (text: string, speechKind: SpeechKind = 'lyrics') => ({
  text,
  segments: [],
  speechKind,
  sampleStartSeconds: 0,
  sampleSeconds: 30,
  transcribeBackend: 'whisper_cpp',
  transcribeModel: 'tiny',
})

const CHORUS = 'run to the river'
const SONG = [CHORUS, 'the night is long', CHORUS, 'nobody knows', CHORUS].join('\n')

// Each row has the take, its words, the model's answer and the final title. "Hold on" has two
// words, fewer than five, so what was heard is added; that makes five, and the date stays away.
// "New recording." is itself a placeholder, so the opening words can't replace the model's
// placeholder and the fallback with the date steps in. At work nothing is added, and both a
// placeholder and "Untitled sketch" become "Untitled memo".
test.each([
  ['a few words are filled up', sung, 'hold on', 'Hold on', 'Hold on (sung with guitar)'],
  ['no title found', sung, 'hold on', 'Untitled sketch', 'Untitled sketch (sung with guitar)'],
  [
    'a title taken for talk',
    sung,
    'We lay on the roof\nstill looking\nat the moon',
    cleanTitle('Still looking at the moon'),
    'We lay on the roof still looking at the moon',
  ],
  ['a placeholder', sung, 'I left it all on the stairs', 'New Recording', 'I left it all on the stairs'],
  ['a placeholder for one', sung, 'New recording.', 'New Recording', 'Vocal take, words unclear — May 1'],
  ['a few words at work', atWork, 'call Velka', 'Call Velka', 'Call Velka'],
  ['no title found at work', atWork, 'hold on', 'Untitled sketch', 'Untitled memo'],
  ['a placeholder at work', atWork, 'hold on', '“New Recording 3”', 'Untitled memo'],
  ['a refrain at work', atWork, SONG, 'Rivers to run to', 'Rivers to run to'],
])('%s', async (_, take, text, modelAnswer, title) => {
  answer = modelAnswer
  // The provider shows that the model was asked in every row, even for the song at work. Its
  // category is dropped there.
  expect(await chooseTitle(take, wordsOf(text), [])).toEqual({
    title,
    category: take.edition === 'work' ? null : 'Lyric',
    provider: 'local',
    model: 'model',
  })
  // Asking the model notes its use, which starts the countdown to its unloading.
  expect(titleModelUnloadDeadline()).not.toBeNull()
})

test('the model gets the beginning of a long text', async () => {
  answer = 'Down by the river in May'
  // Ten characters 500 times make 5000, more than the 4000 allowed. The two leading spaces are
  // trimmed before the cut, so exactly 400 repeats are left; trimmed afterwards, they would take
  // two characters from the words.
  await chooseTitle(sung, wordsOf(`  ${'abcdefghi '.repeat(500)}`), [])
  expect(asked.at(-1)?.text).toBe(`${'abcdefghi '.repeat(400)}\n…`)
})

test('without a model only takes that need it have to wait, which is logged once until it was there again', async () => {
  const warn = vi.spyOn(logger, 'warn')
  const choose = (text: string, kind?: SpeechKind) => chooseTitle(sung, wordsOf(text, kind), [])
  rmSync(path)
  // Two words hold no refrain, so both calls need the model and get null, yet only the first one
  // warns.
  expect([await choose('hold on'), await choose('hold on')]).toEqual([null, null])
  expect(warn.mock.calls).toEqual([['title.model_missing']])
  // The refrain is looked for before anyone asks whether the model is ready, so this song gets its
  // title without it.
  expect(await choose(SONG)).toMatchObject({
    title: 'Run To The River (sung with guitar)',
    provider: 'local-refrain',
    model: 'refrain-v1',
  })
  // Words taken for hallucinated are skipped before the refrain search, and the title names
  // neither provider nor model.
  expect(await choose('la la la', 'hallucinated')).toEqual({
    title: 'Vocal take, words unclear — May 1',
    category: null,
    provider: null,
    model: null,
  })

  // One call that finds the model is enough to make its next absence worth a warning again, hence
  // two in all.
  writeFileSync(path, 'a model')
  await choose('hold on')
  rmSync(path)
  await choose('hold on')
  expect(warn).toHaveBeenCalledTimes(2)
})

/**
 * Six words with the date, so nothing is added to it.
 */
const UNCLEAR = 'Vocal take, words unclear — May 1'
/** Lines are parted by slashes. */
const times = (count: number, text: string) => Array(count).fill(text).join(' / ')

// Each row has the song, the kind its words must be judged as, and the title. In scripts with
// capitals, a title with every word capitalised comes from the refrain, and one written as in the
// song from the model's answer. "Hold On To Me" has four words and is filled up, "Leave The Porch
// Light Burning" has five and stays. Words aren't counted by spaces alone: the Japanese first line
// has none and still counts as long enough.
test.each<[string, SpeechKind, string]>([
  // Choruses.
  [
    times(2, 'Hold on to me / the night is long / the road goes on'),
    'lyrics',
    'Hold On To Me (sung with guitar)',
  ],
  [
    times(3, 'Leave the porch light burning / I am coming home / the river is rising'),
    'lyrics',
    'Leave The Porch Light Burning',
  ],
  [
    times(2, 'Run to the river / run to the river / wash it all away'),
    'lyrics',
    'Run To The River (sung with guitar)',
  ],
  [
    times(3, 'Stay with me / until the morning comes'),
    'lyrics',
    'Until The Morning Comes (sung with guitar)',
  ],
  [times(3, 'Bring me back my rainy day'), 'lyrics', 'Bring me back my rainy day'],
  [
    'Paper boats are sailing / paper boats are sailing / down the garden drain / down the garden drain',
    'lyrics',
    'Paper boats are sailing (sung with guitar)',
  ],
  [
    'Kitchen clock is slow / Mercy, take the wheel / Yellow coat is gone / Mercy, take the wheel',
    'lyrics',
    'Mercy, Take The Wheel (sung with guitar)',
  ],
  [
    times(2, 'I was dancing in the / kitchen with the lights off'),
    'lyrics',
    'I Was Dancing (sung with guitar)',
  ],
  [
    "Down at O'Brien's / the fiddles play / Down at O'Brien's / we dance till day",
    'lyrics',
    "Down At O'Brien's (sung with guitar)",
  ],
  [
    'I saw you on MTV / in a borrowed coat / I saw you on MTV / and I lost my vote',
    'lyrics',
    'I Saw You On MTV',
  ],
  // Verses.
  ['Paper lanterns over the water / my brother holds the matches', 'lyrics', 'Paper lanterns over the water'],
  [
    'Looking at the stars from the porch / counting every plane',
    'lyrics',
    'Looking at the stars from the porch counting every plane',
  ],
  // Hums and counts.
  [times(2, 'Mmm mmm mmm / la la la la'), 'lyrics', 'Mmm mmm mmm (sung with guitar)'],
  [
    times(2, 'Na na na na / hey hey, summer girl / na na na na / hey hey, come around'),
    'lyrics',
    'Summer Girl (sung with guitar)',
  ],
  [
    'One, two, three, four / The bus is late again / I am out of change / The bus is late again',
    'lyrics',
    'The Bus Is Late Again',
  ],
  [times(2, '1, 2, 3, 4'), 'hallucinated', UNCLEAR],
  [times(8, 'La la la'), 'hallucinated', UNCLEAR],
  // What a speech model makes of noise, or is stuck at.
  [times(14, 'Thank you for watching.'), 'hallucinated', UNCLEAR],
  [times(8, 'Thank you.'), 'hallucinated', UNCLEAR],
  [times(9, 'ご視聴ありがとうございました'), 'hallucinated', UNCLEAR],
  [`Down by the water tonight / ${times(23, 'I love you')}`, 'hallucinated', UNCLEAR],
  [times(12, "I don't know / what to do"), 'hallucinated', UNCLEAR],
  [`${times(6, "I'm going home")} / ${times(5, 'And I know')}`, 'hallucinated', UNCLEAR],
  [`${times(6, "I'm going home")} / And I'm going home / I'm going home now`, 'hallucinated', UNCLEAR],
  // Other languages.
  [
    '夜の海を渡って君に会いに行くよ / 小さな灯りをひとつ持って / 波の向こうで手を振る君の',
    'lyrics',
    '夜の海を渡って君に会いに行くよ',
  ],
  [times(2, 'さよならは言わないで / 雨が止むまでここにいて'), 'lyrics', 'さよならは言わないで'],
  [
    '月光落在旧书桌上 / 我还在等你的来信 / 窗外的雨下了一整夜',
    'lyrics',
    '月光落在旧书桌上 (sung with guitar)',
  ],
  ['คืนนี้ฝนตกหนัก / ฉันยังรอเธออยู่ตรงนี้ / แสงไฟในเมืองค่อยค่อยดับลง', 'lyrics', 'คืนนี้ฝนตกหนัก (sung with guitar)'],
  [times(2, '비가 오는 거리에서 / 너를 기다리고 있어'), 'lyrics', '비가 오는 거리에서 (sung with guitar)'],
  [
    times(2, 'Vuelve a casa, corazón / la luna está cansada'),
    'lyrics',
    'Vuelve A Casa, Corazón (sung with guitar)',
  ],
  [
    times(2, 'Volta pra mim, saudade / o mar não espera'),
    'lyrics',
    'Volta Pra Mim, Saudade (sung with guitar)',
  ],
  [
    'Reste encore un peu / la mer nous attend / Reste encore un peu / le vent est si grand',
    'lyrics',
    'Reste Encore Un Peu (sung with guitar)',
  ],
  [
    'Schau mich an / die Stadt schläft ein / Schau mich an / wir sind allein',
    'lyrics',
    'Schau Mich An (sung with guitar)',
  ],
])('%s', async (song, speechKind, title) => {
  const text = song.replaceAll(' / ', '\n')
  // Judged before repeated lines are collapsed, as the number of repeats matters: "La la la" eight
  // times is hallucinated, while a chorus sung twice is lyrics.
  const heard = assessTranscriptQuality({ text, sampleSeconds: 40, ...sung.hints })
  // Makes sure that the kind handed to `chooseTitle` below is the one that these words really get.
  expect(heard.speechKind).toBe(speechKind)
  // Where no refrain names the song, the model does, here by its first line.
  answer = cleanTitle(text)
  const chosen = await chooseTitle(sung, wordsOf(collapseRepeatedLines(text), speechKind), [])
  expect(chosen?.title).toBe(title)
})
