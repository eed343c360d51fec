/*
 * Runs poll together with windowUse on fake timers and bare event targets, and counts the
 * requests. The helper starts both and hands back the means to hide the window, count and stop.
 * Reading the count also clears it, so each check covers only the time since the last one.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { poll } from './poll.ts'
import { followUse, pauseInUse } from './windowUse.ts'

const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

function follow() {
  vi.useFakeTimers()
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('document', Object.assign(new EventTarget(), { hidden: false }))
  const ask = vi.fn(async () => {})
  const stops = [followUse(), poll(ask, () => pauseInUse(1000))]
  const end = () => {
    for (const stop of stops) stop()
  }
  onTestFinished(() => {
    // The stops take their listeners off the stubbed window and document, so they must run before
    // those are taken away.
    end()
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })
  /** How often it has asked since the last time. */
  const asked = () => {
    const times = ask.mock.calls.length
    ask.mockClear()
    return times
  }
  const turn = (hidden: boolean) => {
    Object.assign(document, { hidden })
    document.dispatchEvent(new Event('visibilitychange'))
  }
  return { ask, asked, turn, end }
}

test('a window at rest asks seldom, and often as soon as somebody uses it', async () => {
  const { asked } = follow()
  for (const use of ['keydown', 'pointerdown', 'input']) {
    asked()
    await pass(60)
    // At rest the pause is 15 seconds: four requests in 60.
    expect(asked()).toBe(4)
    await pass(7)
    window.dispatchEvent(new Event(use))
    expect(asked()).toBe(1)
    await pass(50)
    window.dispatchEvent(new Event(use))
    await pass(50)
    expect(asked()).toBe(100)
    await pass(30)
  }
})

test('a hidden window asks nothing, and asks at once when it shows again', async () => {
  const { ask, asked, turn, end } = follow()
  let answer = () => {}
  // The first request went out in follow(), so it's the second that hangs until answer() is
  // called.
  ask.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)))
  await pass(15)
  turn(true)
  answer()
  await pass(600)
  window.dispatchEvent(new Event('input'))
  expect(asked()).toBe(2)
  turn(false)
  expect(asked()).toBe(1)
  // The input while hidden counted as use, so the pause is a second again.
  await pass(1)
  expect(asked()).toBe(1)
  end()
  turn(false)
  await pass(600)
  expect(asked()).toBe(0)
})
