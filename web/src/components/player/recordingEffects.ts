import { useSyncExternalStore } from 'react'
import { isRecord } from '#shared/isRecord.ts'
import { fetchRecordingEffects, saveRecordingEffects } from '../../data/api/effects.ts'
import {
  type EffectSettings,
  FLAT_EFFECTS,
  isFlatEffects,
  normalizeEffectSettings,
} from '../../data/effects/effectSettings.ts'
import { readStored, writeStored } from '../../lib/storage.ts'
import { sameValue } from '../../state/withChanges.ts'

/** Where earlier versions kept the effects. */
export const LEGACY_EFFECTS_KEY = 'kpl.effectsByRecording'

const SAVE_DELAY_MS = 400
const RETRY_MS = 4000

type Settings = EffectSettings | null

/** What is switched off to compare comes back as it was set, so it's kept, too. */
const isSet = (settings: EffectSettings) => !sameValue(settings, FLAT_EFFECTS)

const setOnes = (stored: unknown) =>
  Object.entries(isRecord(stored) ? stored : {}).flatMap(([id, value]) => {
    const settings = normalizeEffectSettings(value)
    return id && settings && isSet(settings) ? [[id, settings] as const] : []
  })

function legacyEffects(text: string) {
  try {
    return setOnes(JSON.parse(text))
  } catch {
    return []
  }
}

/** What the server has. What earlier versions kept in the window moves there first, over nothing that is there. */
async function readEffects() {
  const legacy = readStored(LEGACY_EFFECTS_KEY)
  const moving = legacy === null ? [] : legacyEffects(legacy)
  const stored = await (moving.length
    ? saveRecordingEffects(Object.fromEntries(moving), true)
    : fetchRecordingEffects())
  if (legacy !== null) writeStored(LEGACY_EFFECTS_KEY, null)
  return setOnes(stored)
}

/**
 * Every recording's effects, at hand while it plays. A change is heard at once and saved a moment after the last one,
 * so a slider that is drawn is one save.
 */
export class RecordingEffects {
  /** Null for those that were taken away. */
  readonly #known = new Map<string, Settings>()
  #unsaved = new Map<string, Settings>()
  #loading: Promise<void> | null = null
  #isLoaded = false
  #timer: ReturnType<typeof setTimeout> | undefined
  readonly #listeners = new Set<() => void>()

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  isLoaded = () => this.#isLoaded
  has = (id: string) => Boolean(this.#known.get(id))
  get = (id: string) => this.#known.get(id) ?? FLAT_EFFECTS
  /** Whether the recording sounds other than it was made. */
  areHeard = (id: string) => !isFlatEffects(this.get(id))

  /** Settles after the first try; one that failed is repeated until it succeeds. */
  load() {
    this.#loading ??= readEffects().then(this.#take, () => {
      this.#loading = null
      setTimeout(() => this.load(), RETRY_MS)
    })
    return this.#loading
  }

  #take = (stored: readonly (readonly [string, EffectSettings])[]) => {
    for (const [id, settings] of stored) {
      // What was changed meanwhile is newer.
      if (!this.#known.has(id)) this.#known.set(id, settings)
    }
    this.#isLoaded = true
    this.#notify()
  }

  /** Settings that nobody has changed take the recording's effects away. */
  set(ids: readonly string[], settings: EffectSettings) {
    const kept = isSet(settings) ? settings : null
    for (const id of ids) {
      this.#known.set(id, kept)
      this.#unsaved.set(id, kept)
    }
    this.#saveIn(SAVE_DELAY_MS)
    this.#notify()
  }

  /** Sends at once what isn't saved yet. */
  flush = async () => {
    clearTimeout(this.#timer)
    if (!this.#unsaved.size) return
    const sent = this.#unsaved
    this.#unsaved = new Map()
    try {
      await saveRecordingEffects(Object.fromEntries(sent))
    } catch {
      // An older value never follows a newer one.
      for (const [id, settings] of sent) {
        if (this.#known.get(id) === settings) this.#unsaved.set(id, settings)
      }
      this.#saveIn(RETRY_MS)
    }
  }

  #saveIn(delayMs: number) {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(this.flush, delayMs)
  }

  #notify() {
    for (const listener of this.#listeners) listener()
  }
}

/** The window's own. */
export const recordingEffects = new RecordingEffects()

/** Whether effects can be changed: until they are read, a change would replace settings that nobody has seen. */
export const useEffectsLoaded = () =>
  useSyncExternalStore(recordingEffects.subscribe, recordingEffects.isLoaded)

export const useHasEffects = (id: string) =>
  useSyncExternalStore(recordingEffects.subscribe, () => recordingEffects.has(id))
