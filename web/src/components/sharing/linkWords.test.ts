/*
 * Checks the words for links and listens, including dates that can't be read and counts that
 * aren't known.
 */
import { expect, test } from 'vitest'
import type { PrivateLinkView } from '#shared/privateShare.ts'
import { linkDate, listensLabel, listenTime, privateLinkHeading } from './linkWords.ts'

test('a link is told by how long it lasts, its part and its day', () => {
  const link: PrivateLinkView = {
    link: 'https://listen.example/l/token#key',
    token: 'token',
    lifetime: 'unlimited',
    expiresAt: null,
    createdAt: '2025-10-16T12:00:00.000Z',
    range: { startSeconds: 118, endSeconds: 161 },
    status: 'open',
    listens: 0,
    log: [],
  }
  // Taken from `linkDate` itself, as the wording of a day depends on the locale and time zone of
  // the machine.
  const day = linkDate(link.createdAt)
  // 118 s is 1:58, 161 s is 2:41, and the difference is 43 s.
  expect(privateLinkHeading(link)).toBe(`Unlimited · part 1:58–2:41 (43 s) · made ${day}`)
})

test('the year shows where it’s another one, and a time that is none stays as it came', () => {
  // Days read as the user's system has it.
  const dayIn = (year: number) => linkDate(new Date(year, 0, 5).toISOString(), new Date(2026, 6))
  expect(dayIn(2026)).toContain('5')
  expect(dayIn(2026)).not.toContain('2026')
  expect(dayIn(2025)).toContain('2025')
  // An unreadable day is left out of a heading, whereas an unreadable listen keeps its raw text.
  expect([linkDate('soon'), listenTime('soon')]).toEqual(['', 'soon'])
})

test('listens are counted in words', () => {
  expect([null, 0, 1, 12].map(listensLabel)).toEqual([
    'Listens unavailable',
    'No listens yet',
    '1 listen',
    '12 listens',
  ])
})
