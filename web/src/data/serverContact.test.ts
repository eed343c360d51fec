/*
 * Plays a server that is gone, hangs or vanishes unnoticed, on fake timers and a replaced fetch,
 * and follows what contact the window reports. The contact lives in the module and carries over
 * from one test to the next, so their order matters.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { request } from './api/requests.ts'
import { askServer, onServerContact, serverContact, unlessLost, watchServer } from './serverContact.ts'

test('a server that is gone is asked for until it answers, and is back for a while', async () => {
  vi.useFakeTimers()
  let isGone = true
  const fetched = vi.fn(async () => {
    if (isGone) throw new TypeError('Failed to fetch')
    return Response.json({})
  })
  vi.stubGlobal('fetch', fetched)
  const heard: string[] = []
  const stop = onServerContact(() => heard.push(serverContact()))
  onTestFinished(() => {
    stop()
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })

  await expect(request('settings')).rejects.toThrow("Can't reach")
  await vi.advanceTimersByTimeAsync(5000)
  // Each failed try tells the listeners again, so 'lost' is heard many times; the set leaves one.
  expect(new Set(heard)).toEqual(new Set(['lost']))
  expect(fetched.mock.calls.length).toBeGreaterThan(3)

  isGone = false
  await vi.advanceTimersByTimeAsync(1000)
  expect(heard.at(-1)).toBe('back')
  const asked = fetched.mock.calls.length
  // This outlasts the 8 seconds of 'back'. An answer ends the asking, so the count of calls stays.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(heard.at(-1)).toBe('there')
  expect(fetched.mock.calls.length).toBe(asked)
})

test('a server that hangs counts as gone until it answers, and what needs it gives up', async () => {
  vi.useFakeTimers()
  // The real `AbortSignal.timeout` doesn't follow the fake clock, so it's rebuilt on `setTimeout`.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    const patience = new AbortController()
    setTimeout(() => patience.abort(), ms)
    return patience.signal
  })
  let goOn = () => {}
  const hangs = new Promise<void>((resolve) => {
    goOn = resolve
  })
  vi.stubGlobal('fetch', (_url: string, { signal }: RequestInit = {}) =>
    Promise.race([hangs, new Promise((_, reject) => signal?.addEventListener('abort', reject))]),
  )
  onTestFinished(() => {
    vi.restoreAllMocks()
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })

  void askServer()
  // The first try gives up after 8 seconds, the next runs from 9 to 17, and a third has hung since
  // 18.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(serverContact()).toBe('lost')
  const answers = Promise.all([
    unlessLost(Promise.resolve('done'), 'lost'),
    unlessLost(hangs.then(String), 'lost'),
  ])
  // `unlessLost` looks at the contact in a timer of 0 ms; finished work has settled before that
  // and keeps its own answer.
  await vi.advanceTimersByTimeAsync(0)
  expect(await answers).toEqual(['done', 'lost'])
  goOn()
  await vi.advanceTimersByTimeAsync(1000)
  expect(serverContact()).toBe('back')
})

test('a server that went away while the window rested is missed as soon as somebody types', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('document', Object.assign(new EventTarget(), { hidden: false }))
  const fetched = vi.fn(async () => Response.json({}))
  vi.stubGlobal('fetch', fetched)
  const stop = watchServer()
  onTestFinished(() => {
    stop()
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })
  await vi.advanceTimersByTimeAsync(120_000)
  fetched.mockClear()
  await vi.advanceTimersByTimeAsync(60_000)
  // Asking after every 2 seconds of silence would make some 30 calls a minute, so few calls show
  // that the pause has grown.
  expect(fetched.mock.calls.length).toBeLessThanOrEqual(4)

  await vi.advanceTimersByTimeAsync(5000)
  fetched.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  // The test before leaves 'back' behind, so 'there' can't be expected here.
  expect(serverContact()).not.toBe('lost')
  window.dispatchEvent(new Event('input'))
  // No time passes: the typing itself must have set off the question.
  await vi.advanceTimersByTimeAsync(0)
  expect(serverContact()).toBe('lost')
})
