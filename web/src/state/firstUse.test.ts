/*
 * Checks the decisions around the first setup: the order of its steps, the note on downloads, what
 * holds up the first processing, and whether setup is needed. Most tests feed small tables to pure
 * functions. The last one replaces fetch and lets checkFirstUse make both of its requests.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { ApiModel } from '#shared/models.ts'
import type { EffectiveSettings, SettingsResponse } from '#shared/settings.ts'
import {
  checkFirstUse,
  downloadNote,
  FIRST_USE_STEPS,
  modelsUnderWay,
  onboardingFromCheck,
  onboardingOnStartup,
  showStage,
} from './firstUse.ts'

// Without this, the replaced fetch would go on answering in later tests.
afterEach(() => void vi.unstubAllGlobals())

test('the steps bear the titles of their pages', () => {
  expect(FIRST_USE_STEPS.map(({ title }) => title)).toEqual([
    'Welcome',
    'Transcription Models',
    'Voice Memos',
    'Apple Notes',
    'Terms and Profile',
    'Processing',
  ])
})

const NONE = { whisper: false, title: false }

// A model that is ready drops out of the note whatever percent it reports: with whisper there, 99
// and 0 give just '0%'. A percent of 0 is a figure like any other; only null means that there is
// none to show.
test.each([
  [NONE, { whisper: 37, title: 12 }, 'Downloading the models in the background: 37% and 12%.'],
  [
    { whisper: true, title: false },
    { whisper: 99, title: 0 },
    'Downloading the models in the background: 0%.',
  ],
  [NONE, { whisper: null, title: 12 }, 'Downloading the models in the background: 12%.'],
  [NONE, { whisper: null, title: null }, null],
  [{ whisper: true, title: true }, { whisper: 5, title: 5 }, null],
])('with %o and %o the later steps say %j', (ready, percent, note) => {
  expect(downloadNote(ready, percent)).toBe(note)
})

test('the user may go on once each model is there or on its way', () => {
  expect(modelsUnderWay({ whisper: true, title: false }, { whisper: false, title: true })).toBe(true)
  // Whisper is both there and running, but that doesn't make up for the title model, which is
  // neither.
  expect(modelsUnderWay({ whisper: true, title: false }, { whisper: true, title: false })).toBe(false)
})

/**
 * Nothing is in the way here. Where a case sets several obstacles, the expected stage shows which
 * is looked at first: terms, nothing to run, access, then models.
 */
const ALL_WELL = { termsAgreed: true, libraryReadable: true, nothingToRun: false, modelsReady: true }

test.each([
  [{}, 'start'],
  [{ modelsReady: false }, 'models'],
  [{ modelsReady: false, libraryReadable: false }, 'access'],
  [{ modelsReady: false, libraryReadable: false, nothingToRun: true }, 'nothing'],
  [{ termsAgreed: false, nothingToRun: true }, 'terms'],
] as const)('with %o the first processing is at %s', (missing, stage) => {
  expect(showStage({ ...ALL_WELL, ...missing })).toBe(stage)
})

test('a server that knows of an unfinished setup is believed, and one that says nothing decides nothing', () => {
  // Only a plain false from the server forces setup. With undefined, the remembered state or the
  // window's own check stands.
  expect(onboardingOnStartup('done', false)).toBe('needed')
  expect(onboardingOnStartup('checking', undefined)).toBe('checking')
  expect(onboardingFromCheck(false, false)).toBe('needed')
  expect(onboardingFromCheck(false, undefined)).toBe('done')
})

const model = (id: string, downloaded: boolean) => ({ id, downloaded }) as ApiModel

/**
 * Holds just the parts of the settings that the check reads. The whisper file is there only for
 * 'whisper_cpp', so the 'whisper_local' case shows that other means need no file.
 */
function settingsWith(firstName: string, transcribeBackend: EffectiveSettings['transcribeBackend']) {
  return {
    stored: { profile: { firstName } },
    effective: { whisperModel: 'small', transcribeBackend },
    models: [model('small', transcribeBackend === 'whisper_cpp'), model('qwen3-4b-q4_k_m', true)],
  } as unknown as SettingsResponse
}

test.each([
  ['a set up one', true, settingsWith('Ada', 'whisper_cpp'), false],
  ['one that transcribes by other means', true, settingsWith('Ada', 'whisper_local'), false],
  ['one without a name', true, settingsWith(' ', 'whisper_cpp'), true],
  ['one without Voice Memos', false, settingsWith('Ada', 'whisper_cpp'), true],
  ['one whose settings can’t be read', true, null, true],
])('%s: the window sends it through setup or not', async (_, syncedStore, settings, needed) => {
  // The end of the address tells the two requests apart. Missing settings are answered with status
  // 500, so reading them fails, and the check goes on with null, for which no model counts as
  // ready.
  vi.stubGlobal('fetch', async (url: string) =>
    url.endsWith('health')
      ? Response.json({ syncedStore })
      : Response.json(settings, { status: settings ? 200 : 500 }),
  )
  expect(await checkFirstUse()).toMatchObject({ needed })
})
