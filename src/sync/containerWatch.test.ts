import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createContainerWatch } from './containerWatch.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A folder whose changes the test tells itself. */
function watched() {
  const onNews = vi.fn()
  const open = new Map<string, (event: string, name: string | null) => void>()
  const watch = createContainerWatch(onNews, (root, _options, onChange) => {
    if (root === '/locked') throw new Error('not allowed')
    open.set(root, onChange)
    return { on: () => {}, close: () => open.delete(root) }
  })
  return {
    watch,
    open,
    // Names come 2 seconds apart, less than the quiet period of 3, so each piece of news restarts
    // the wait. Three of them at 0, 2 and 4 seconds give one call, at 7.
    newsAfter(...names: (string | null)[]) {
      onNews.mockClear()
      for (const name of names) {
        for (const onChange of open.values()) onChange('change', name)
        vi.advanceTimersByTime(2000)
      }
      vi.runAllTimers()
      return onNews.mock.calls.length
    },
  }
}

test('what other devices write is told once for a burst; their requests and cursors are no news', () => {
  const { watch, newsAfter } = watched()
  watch.follow('/shared')
  const log = 'devices/phone:1/ops/0000000000000001.ndjson'
  expect(newsAfter(log, 'audio/phone:1/phone-a.m4a', 'devices/phone:1/info.json')).toBe(1)
  // A change without a name counts as news, since nothing tells that it can be ignored.
  for (const name of [log, 'devices/phone:1/checkpoint/log.ndjson', 'manifest.json', null])
    expect(newsAfter(name), `${name}`).toBe(1)
  for (const name of ['requests/phone:1/memo.json', 'devices/phone:1/cursors.json', 'notes.txt'])
    expect(newsAfter(name), name).toBe(0)
})

test('the watch follows the folder of the last pass, and news on its way is forgotten with it', () => {
  const { watch, open, newsAfter } = watched()
  watch.follow('/shared')
  const first = open.get('/shared')
  watch.follow('/shared')
  expect(open.get('/shared')).toBe(first)
  // This starts the quiet period, and moving to another folder before it ends must cancel it.
  first?.('change', null)
  watch.follow('/elsewhere')
  expect([...open.keys()]).toEqual(['/elsewhere'])
  expect(newsAfter()).toBe(0)
  // Opening this folder throws, yet the call returns normally, and the previous watch is already
  // closed.
  watch.follow('/locked')
  expect(open.size).toBe(0)
  watch.follow('/shared')
  watch.follow(null)
  expect(open.size).toBe(0)
})
