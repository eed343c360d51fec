import { expect, test } from 'vitest'
import { refrainToTitle } from './refrainTitle.ts'

test.each([
  ['oh and we run the river down to the sea', 'We Run The River Down'],
  ["So, don't you LEAVE me", "Don't You Leave Me"],
  ['♪ down by the harbour ♪', 'Down By The Harbour'],
  ['“harbour lights” are', 'Harbour Lights'],
  ['(stay) 2nd avenue', '(Stay) 2nd Avenue'],
  ['éste río', 'Éste Río'],
  ['oh yeah oh', 'Oh'],
  ['of the', 'Of'],
  ['♪', '♪'],
  ['', 'Untitled sketch'],
])('the phrase %j is called %j', (displayText, title) => {
  expect(refrainToTitle({ displayText, endsLines: false })).toBe(title)
})

test.each([
  ['I love you', 'I Love You'],
  ['Hold on,', 'Hold On'],
  ['So long, my darling', 'So Long, My Darling'],
  ['Do you remember', 'Do You Remember'],
  ['do do do, do you remember', 'Do You Remember'],
  ['La luna está cansada', 'La Luna Está Cansada'],
  ['Hey, now, come home', 'Come Home'],
  ['And I still love you anyway', 'I Still Love You Anyway'],
  ["I'll be waiting for you when the morning comes", "I'll Be Waiting"],
])('the line %j is called %j', (displayText, title) => {
  expect(refrainToTitle({ displayText, endsLines: true })).toBe(title)
})
