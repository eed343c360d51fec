/*
 * Checks how a refrain becomes a title: idle words go from the front, and from the end unless
 * lines end there, at most seven words stay, and capitals are set. The last test runs the analysis
 * first, so that it decides for itself whether a phrase ends lines.
 */
import { expect, test } from 'vitest'
import { analyzeTranscriptRepetition } from './refrain.ts'
import { refrainToTitle } from './refrainTitle.ts'

test.each([
  ['oh and we run the river down to the sea', 'We Run The River Down'],
  ['so hold on to me tonight', 'Hold On To Me Tonight'],
  ['just now the rain began', 'The Rain Began'],
  ["So, don't you leave O'Brien's MTV", "Don't You Leave O'Brien's MTV"],
  ['♪ down by the harbour ♪', 'Down By The Harbour'],
  ['“harbour lights” are', 'Harbour Lights'],
  ['(stay) 2nd avenue', '(Stay) 2nd Avenue'],
  ['éste río', 'Éste Río'],
  ['oh yeah oh', 'Oh'],
  ['of the', 'Of'],
  ['ich warte auf dich in der', 'Ich Warte Auf Dich'],
  ['looking at the moon again', 'Looking At The Moon Again'],
  ['♪', '♪'],
  ['', 'Untitled sketch'],
])('the phrase %j is called %j', (displayText, title) => {
  // The first case keeps seven words from "we" on, then drops "to the". Where all words are idle,
  // one is kept: the last of "oh yeah oh", the first of "of the".
  expect(refrainToTitle({ displayText, endsLines: false })).toBe(title)
})

test.each([
  ['I love you', 'I Love You'],
  ['Hold on,', 'Hold On'],
  ['I was dancing in the', 'I Was Dancing'],
  ['♪ Waiting for my ♪', 'Waiting'],
  ['HOLD ON TO ME', 'Hold On To Me'],
  ['Schau mich an', 'Schau Mich An'],
  ['Un cœur en or', 'Un Cœur En Or'],
  ['So long, my darling', 'So Long, My Darling'],
  ['And so far from home', 'So Far From Home'],
  ['So longing to be home', 'Longing To Be Home'],
  ['So ist das Leben', 'So Ist Das Leben'],
  ['Now or never', 'Now Or Never'],
  ['Just a little longer', 'A Little Longer'],
  ['Hey Marie', 'Marie'],
  ['Do you remember', 'Do You Remember'],
  ['do do do, do you remember', 'Do You Remember'],
  ['La luna está cansada', 'La Luna Está Cansada'],
  ['Da ist noch Licht', 'Da Ist Noch Licht'],
  ['la la la reviens demain', 'Reviens Demain'],
  ['Hey, now, come home', 'Come Home'],
  ['And I still love you anyway', 'I Still Love You Anyway'],
  ["I'll be waiting for you when the morning comes", "I'll Be Waiting"],
])('the line %j is called %j', (displayText, title) => {
  // A final "you" stays in a whole line, but goes once the line is too long: seven words of the
  // last case end in "for you when the", all of which is dropped.
  expect(refrainToTitle({ displayText, endsLines: true })).toBe(title)
})

test('a phrase ends with the words that lines end with, not with those that only lead on', () => {
  const titleOf = (...lines: string[]) => {
    // The line between keeps the two apart; next to each other they'd be one group and no refrain.
    const { likelyRefrain } = analyzeTranscriptRepetition({ text: lines.join('\n♪ tra la\n') })
    return likelyRefrain && refrainToTitle(likelyRefrain)
  }
  expect(titleOf('You saw me on MTV', 'I left you on MTV')).toBe('On MTV')
  expect(titleOf('Home with or without you', 'Rain with or without you')).toBe('With Or Without You')
  // Different words follow "of the" each time, so no line ends there and both words go.
  expect(titleOf('You sang in the middle of the night', 'I woke in the middle of the song')).toBe(
    'In The Middle',
  )
})
