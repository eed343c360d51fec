import { firstUseNeeded } from '#shared/firstUse.ts'
import { type ApiModel, TITLE_MODEL_ID } from '#shared/models.ts'
import { isProfileComplete } from '#shared/profile.ts'
import type { SettingsResponse } from '#shared/settings.ts'
import { fetchSettings } from '../data/api/settings.ts'
import { fetchHealth } from '../data/api/startup.ts'
import { SETUP_WORDS, setupStepTitle, setupText } from '../data/setupWords.ts'

const STEP_KEYS = ['welcome', 'models', 'voiceMemos', 'notes', 'name', 'show'] as const
export type FirstUseStep = (typeof STEP_KEYS)[number]

/** In the order in which setup goes through them. */
export const FIRST_USE_STEPS = STEP_KEYS.map((key) => ({ key, title: setupStepTitle(SETUP_WORDS, key) }))

export const firstUseStepAt = (index: number): FirstUseStep => STEP_KEYS[index] ?? 'welcome'

/** One for each of the two models that every profile needs. */
export interface ForModels<Value> {
  whisper: Value
  title: Value
}

type Settings = SettingsResponse | null

const findModel = (settings: Settings, id: string | undefined) =>
  settings?.models.find((model) => model.id === id)

/** The two models; one is absent until the settings name it. */
export const setupModels = (settings: Settings): ForModels<ApiModel | undefined> => ({
  whisper: findModel(settings, settings?.effective.whisperModel),
  title: findModel(settings, TITLE_MODEL_ID),
})

/** Only whisper.cpp needs a model's file. Other means to transcribe are always ready. */
export const whisperModelReady = (settings: Settings) =>
  settings !== null &&
  (settings.effective.transcribeBackend !== 'whisper_cpp' ||
    setupModels(settings).whisper?.downloaded === true)

export const titleModelReady = (settings: Settings, id: string = TITLE_MODEL_ID) =>
  findModel(settings, id)?.downloaded === true

/** The keys of what setup calls them, in the order in which it shows them. */
export const MODEL_WORDS = {
  whisper: { label: 'whisperLabel', what: 'whisperWhat' },
  title: { label: 'titleLabel', what: 'titleWhat' },
} as const

export const modelsReady = (settings: Settings): ForModels<boolean> => ({
  whisper: whisperModelReady(settings),
  title: titleModelReady(settings),
})

/** Setup's models that aren't on this Mac, with the keys of their words. */
export function missingModels(settings: Settings) {
  const models = setupModels(settings)
  const ready = modelsReady(settings)
  return (['whisper', 'title'] as const).flatMap((which) => {
    const model = models[which]
    return model && !ready[which] ? [{ model, ...MODEL_WORDS[which] }] : []
  })
}

/** The window's own look at whether setup is behind the user. */
export async function checkFirstUse() {
  const [health, settings] = await Promise.all([
    fetchHealth().catch(() => null),
    fetchSettings().catch(() => null),
  ])
  const needed = firstUseNeeded({
    nameOk: isProfileComplete(settings?.stored.profile ?? null),
    fdaOk: health?.syncedStore === true,
    whisperReady: whisperModelReady(settings),
    titleReady: titleModelReady(settings),
  })
  return { needed, health, settings }
}

export type OnboardingState = 'checking' | 'needed' | 'done'

/** What the server knows counts more than what this window remembers; without its answer nothing is decided. */
export const onboardingOnStartup = (
  state: OnboardingState,
  firstUseComplete: boolean | null | undefined,
): OnboardingState => (firstUseComplete === false ? 'needed' : state)

export const onboardingFromCheck = (needed: boolean, firstUseComplete: boolean | null | undefined) =>
  needed || firstUseComplete === false ? 'needed' : 'done'

/** Whether the user may leave the models to themselves. */
export const modelsUnderWay = (ready: ForModels<boolean>, running: ForModels<boolean>) =>
  (ready.whisper || running.whisper) && (ready.title || running.title)

/** How far the models are that still come; null when none does. */
export function downloadNote(
  ready: ForModels<boolean>,
  percent: ForModels<number | null>,
  words = SETUP_WORDS,
) {
  const whisper = ready.whisper ? null : percent.whisper
  const title = ready.title ? null : percent.title
  if (whisper !== null && title !== null) {
    return setupText(words, 'common', 'downloadNoteBoth', { w: whisper, t: title })
  }
  const one = whisper ?? title
  return one === null ? null : setupText(words, 'common', 'downloadNoteOne', { percent: one })
}

interface ShowInputs {
  termsAgreed: boolean
  libraryReadable: boolean
  nothingToRun: boolean
  modelsReady: boolean
}

/** What keeps the first processing from starting, if anything does. */
export function showStage({ termsAgreed, libraryReadable, nothingToRun, modelsReady }: ShowInputs) {
  if (!termsAgreed) return 'terms'
  if (nothingToRun) return 'nothing'
  if (!libraryReadable) return 'access'
  return modelsReady ? 'start' : 'models'
}
