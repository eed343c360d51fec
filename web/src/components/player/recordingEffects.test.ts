import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type EffectSettings, FLAT_EFFECTS } from '../../data/effects/effectSettings.ts'
import { LEGACY_EFFECTS_KEY, RecordingEffects } from './recordingEffects.ts'

const withMaster = (masterDb: number): EffectSettings => ({ ...FLAT_EFFECTS, masterDb })
const [QUIET, LOUD] = [withMaster(-6), withMaster(6)]

/** A server that keeps effects, and can be told to refuse. */
const server = { effects: {} as Record<string, unknown>, isBusy: false, saved: [] as unknown[] }

beforeEach(() => {
  vi.useFakeTimers()
  // The object itself stays, because the stubbed fetch looks at it with each request.
  Object.assign(server, { effects: {}, isBusy: false, saved: [] })
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  })
  vi.stubGlobal('fetch', async (_url: string, { body }: RequestInit) => {
    const { effects } = server
    // Read before the wait, so a request meets the server as it was when sent, even if the test
    // changes the flag right after.
    const isBusy = server.isBusy
    await Promise.resolve()
    if (isBusy) return Response.json({ error: 'Busy' }, { status: 500 })
    if (!body) return Response.json({ effects })
    const { set, onlyMissing } = JSON.parse(String(body))
    server.saved.push(set)
    // The later spread wins: what is there stays when only missing effects are wanted, and gives
    // way otherwise.
    server.effects = onlyMissing ? { ...set, ...effects } : { ...effects, ...set }
    return Response.json({ effects: server.effects })
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a slider that is drawn is one save, and what is set to nothing takes the effects away', async () => {
  const effects = new RecordingEffects()
  for (const masterDb of [1, 2, 3, 4, 5]) {
    effects.set(['A'], withMaster(masterDb))
    await vi.advanceTimersByTimeAsync(100)
  }
  // 100 ms have already passed since the last change, so this makes 399 of the 400.
  await vi.advanceTimersByTimeAsync(299)
  expect(server.saved).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(server.saved).toEqual([{ A: withMaster(5) }])

  effects.set(['A'], FLAT_EFFECTS)
  expect([effects.has('A'), effects.get('A')]).toEqual([false, FLAT_EFFECTS])
  await effects.flush()
  // The null has to be sent, as a key that is merely left out would keep its old value in the
  // merge.
  expect(server.effects).toEqual({ A: null })
})

test('a curve that is switched off to compare is there again, also when the window is opened anew', async () => {
  const curve = { ...FLAT_EFFECTS, gains: FLAT_EFFECTS.gains.with(0, 6) }
  const effects = new RecordingEffects()
  effects.set(['A'], { ...curve, bypass: false })
  // The gains still differ from the flat ones, so the entry is kept although it isn't heard.
  effects.set(['A'], curve)
  await effects.flush()
  const later = new RecordingEffects()
  await later.load()
  for (const known of [effects, later]) expect([known.get('A'), known.areHeard('A')]).toEqual([curve, false])
})

test('what couldn’t be saved is sent again, but never over something newer', async () => {
  const effects = new RecordingEffects()
  server.isBusy = true
  effects.set(['A', 'B'], QUIET)
  const refused = effects.flush()
  // The flush has already taken its batch, so this goes into a new one. When the refusal arrives,
  // B no longer has the value that was sent, and only A is put back.
  effects.set(['B'], LOUD)
  await refused
  server.isBusy = false
  // The retry replaces the 400 ms timer that the change of B had started.
  await vi.advanceTimersByTimeAsync(3999)
  expect(server.saved).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(server.saved).toEqual([{ A: QUIET, B: LOUD }])
})

test('what is changed while the effects are read stays, also when they can be read only later', async () => {
  server.effects = { A: QUIET, B: QUIET }
  server.isBusy = true
  const effects = new RecordingEffects()
  await effects.load()
  expect(effects.isLoaded()).toBe(false)
  effects.set(['A'], LOUD)
  server.isBusy = false
  await vi.advanceTimersByTimeAsync(4000)
  expect([effects.isLoaded(), effects.get('A'), effects.get('B')]).toEqual([true, LOUD, QUIET])
})

test('effects that an earlier version kept move to the server once, over nothing that is there', async () => {
  // B is filled up to whole settings, C comes out flat and D isn't settings at all, so only A and
  // B are sent.
  localStorage.setItem(LEGACY_EFFECTS_KEY, JSON.stringify({ A: LOUD, B: { masterDb: 3 }, C: {}, D: 5 }))
  server.effects = { A: QUIET }
  server.isBusy = true
  const effects = new RecordingEffects()
  await effects.load()
  expect(localStorage.getItem(LEGACY_EFFECTS_KEY)).not.toBeNull()
  server.isBusy = false
  // A failed load isn't remembered, so this one asks at once without waiting for the retry.
  await effects.load()
  expect(server.saved).toEqual([{ A: LOUD, B: withMaster(3) }])
  expect(effects.get('A')).toEqual(QUIET)
  expect(localStorage.getItem(LEGACY_EFFECTS_KEY)).toBeNull()
})

test('stored text that is no effects at all is forgotten', async () => {
  localStorage.setItem(LEGACY_EFFECTS_KEY, 'x{')
  await new RecordingEffects().load()
  expect([server.saved, localStorage.getItem(LEGACY_EFFECTS_KEY)]).toEqual([[], null])
})
