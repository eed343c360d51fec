import { expect, test } from 'vitest'
import type { PrivateLinkView } from '#shared/privateShare.ts'
import { linkDate, listensLabel, listenTime, privateLinkHeading } from './linkWords.ts'

const thisYear = new Date().getFullYear()

test('a link is told by how long it lasts, its part and its day', () => {
  const link: PrivateLinkView = {
    link: 'https://listen.example/l/token#key',
    token: 'token',
    lifetime: 'unlimited',
    expiresAt: null,
    createdAt: new Date(thisYear, 9, 16).toISOString(),
    range: { startSeconds: 118, endSeconds: 161 },
    status: 'open',
    listens: 0,
    log: [],
  }
  const day = linkDate(link.createdAt)
  expect(privateLinkHeading(link)).toBe(`Unlimited · part 1:58–2:41 (43 s) · made ${day}`)
})

test('the year shows where it’s another one, and a time that is none stays as it came', () => {
  // Days read as the user's system has it.
  const dayIn = (year: number) => linkDate(new Date(year, 0, 5).toISOString())
  expect(dayIn(thisYear)).toContain('5')
  expect(dayIn(thisYear)).not.toContain(`${thisYear}`)
  expect(dayIn(thisYear - 1)).toContain(`${thisYear - 1}`)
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
