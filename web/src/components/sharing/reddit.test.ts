/*
 * Pins down what counts as a subreddit, the address built for a post and what storage gives back.
 * Storage is a Map behind a stubbed localStorage, which the hook below takes away again.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { normalizeSubreddit, readLastSubreddit, redditSubmitUrl, writeLastSubreddit } from './reddit.ts'

afterEach(() => vi.unstubAllGlobals())

test.each([
  [' Songwriting ', 'Songwriting'],
  ['/r/Songwriting/', 'Songwriting'],
  ['R/Songwriting/new', 'Songwriting'],
  ['https://reddit.com/r/Songwriting', 'Songwriting'],
  ['HTTP://www.Reddit.com/r/Songwriting/top?t=all', 'Songwriting'],
  ['  ', ''],
  ['a', null],
  ['a'.repeat(21), 'a'.repeat(21)],
  ['a'.repeat(22), null],
  ['song writing', null],
  ['song-writing', null],
])('“%s” is the subreddit %s', (typed, name) => {
  expect(normalizeSubreddit(typed)).toBe(name)
})

test('the page to post on has the title on one line, and no longer than Reddit takes it', () => {
  expect(redditSubmitUrl('Songwriting', ' New &\nold ')).toBe(
    'https://www.reddit.com/r/Songwriting/submit?title=New+%26+old',
  )
  expect(redditSubmitUrl('', 'x'.repeat(301))).toBe(`https://www.reddit.com/submit?title=${'x'.repeat(300)}`)
})

test('the last subreddit is remembered, also that none was chosen', () => {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  })
  // Names are stored as given and judged when they're read: the empty one stays empty, while “no
  // name” has a space in it, so the default comes back, as it does once the storage is cleared.
  const known = ['', 'WeAreTheMusicMakers', 'no name'].map((name) => {
    writeLastSubreddit(name)
    return readLastSubreddit()
  })
  stored.clear()
  expect([...known, readLastSubreddit()]).toEqual(['', 'WeAreTheMusicMakers', 'Songwriting', 'Songwriting'])
})
