import { expect, test } from 'vitest'
import { type AppleNoteEdit, editedNote, type NoteText } from './editedNote.ts'

const bold = [{ start: 0, end: 4, style: 'bold' as const }]
const italic = [{ start: 0, end: 2, style: 'italic' as const }]

const note = (bodyText: string, more: Partial<NoteText> = {}): NoteText => ({
  title: bodyText.split('\n')[0] ?? '',
  bodyText,
  marks: null,
  chords: null,
  isTitleOurs: false,
  ...more,
})

test.each<[string, NoteText, AppleNoteEdit, string, string]>([
  ['a new first line is the title', note('Old\nla'), { bodyText: '\r\n New \r\nla\r\n' }, 'New', ' New \nla'],
  ['an empty text leaves the title', note('Old\nla'), { title: ' ', bodyText: ' \n\n' }, 'Old', 'Old'],
  [
    'a title cut short stays while the line goes on with it',
    note('I left the porch light on for you', { title: 'I left the…' }),
    { bodyText: 'I left  the porch light off' },
    'I left the…',
    'I left  the porch light off',
  ],
  [
    'a title cut short goes with its line',
    note('I left the porch light on for you', { title: 'I left the…' }),
    { bodyText: 'You left' },
    'You left',
    'You left',
  ],
  ["the user's own first line stays", note('Capo 2\nla'), { title: ' Sea ' }, 'Sea', 'Sea\nCapo 2\nla'],
  ['our title goes', note('Tide\n\nla', { isTitleOurs: true }), { title: 'Sea' }, 'Sea', 'Sea\nla'],
  ['a title may change its capitals', note('tide\nla'), { title: 'Tide' }, 'Tide', 'Tide\nla'],
  ['a title stands once', note('Tide\nla'), { title: 'Sea', bodyText: 'sea\nlo' }, 'Sea', 'Sea\nlo'],
  ['nothing new changes nothing', note('Tide\nla'), {}, 'Tide', 'Tide\nla'],
])('%s', (_what, before, edit, title, bodyText) => {
  expect(editedNote(before, edit)).toMatchObject({ title, bodyText, marks: null, chords: null })
})

test('what was sent with a text stays on its lines, as far as it fits', () => {
  const edited = editedNote(note('Old'), {
    bodyText: '\nTide\nla la\n\nlo\n\n',
    bodyMarks: [
      bold,
      null,
      [
        { start: 3, end: 99, style: 'bold' },
        { start: 0, end: 2, style: 'blink' },
      ],
      7,
    ],
    bodyChords: ['E', 'A', ' Am\n\nG ', 5, null, 'F', ' '],
    bodyChordMarks: [
      null,
      null,
      [{ start: -2, end: 3, style: 'regular' }],
      null,
      null,
      [{ start: 1, end: 2, style: 'bold' }],
    ],
  })
  expect(edited).toMatchObject({
    title: 'Tide',
    // It ends with a chord that nobody sings to.
    bodyText: 'Tide\nla la\n\nlo\n',
    marks: [null, [{ start: 3, end: 5, style: 'bold' }], null, null, null],
    chords: {
      lines: ['A', ' Am G', null, null, 'F'],
      marks: [null, [{ start: 0, end: 3, style: 'regular' }], null, null, null],
    },
  })
  expect(editedNote(note('Old'), { bodyText: 'la', bodyMarks: 'bold', bodyChords: {} })).toMatchObject({
    marks: null,
    chords: null,
  })
})

/** Bold title, an italic line with a chord over it, and a chord after the last words. */
const sheet = (bodyText: string, isTitleOurs: boolean) => {
  const lines = bodyText.split('\n')
  const at = lines.indexOf('la la')
  return note(bodyText, {
    isTitleOurs,
    marks: lines.map((_, line) => (line === 0 ? bold : line === at ? italic : null)),
    chords: { lines: lines.map((_, line) => (line === at ? 'Am' : line > at ? 'F' : null)), marks: null },
  })
}

test.each([
  ['in place of ours', sheet('Tide\nla la\n', true), 'Sea\nla la\n', [null, italic, null], [null, 'Am', 'F']],
  [
    'above a line',
    sheet('Tide\nla la\n', false),
    'Sea\nTide\nla la\n',
    [null, bold, italic, null],
    [null, null, 'Am', 'F'],
  ],
  ['above a gap', sheet('Tide\n\nla la\n', true), 'Sea\nla la\n', [null, italic, null], [null, 'Am', 'F']],
])('a new title %s moves no chord off its line', (_where, before, bodyText, marks, chords) => {
  const edited = { title: 'Sea', bodyText, marks, chords: { lines: chords, marks: null } }
  expect(editedNote(before, { title: 'Sea' })).toMatchObject(edited)
  expect(editedNote(before, { title: 'Sea', bodyText: before.bodyText })).toMatchObject(edited)
})

test('a title that stays keeps its own formatting, and a text that came with one gets none by chance', () => {
  const before = sheet('Tide\n\nla la\n', true)
  expect(editedNote(before, { title: 'Tide' }).marks).toEqual([bold, italic, null])
  expect(editedNote(before, { title: 'Sea', bodyText: 'lo' })).toMatchObject({ marks: null, chords: null })
})
