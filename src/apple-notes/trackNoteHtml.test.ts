/*
 * Pins down the exact HTML of both note builders. Most cases go through `linesOf`, which lays a
 * few overrides on neutral defaults and splits the result at its newlines, so a line too many
 * fails as surely as a wrong one.
 */
import { expect, test } from 'vitest'
import { buildNoteHtml, buildPlainNoteHtml } from './trackNoteHtml.ts'

/**
 * Each null leaves its fact out, so the line of facts goes too.
 */
const bare = { title: 'Quay', recordedAt: null, durationSeconds: null, contentStyle: null }
const whole = { isPartial: false, sampleStartSeconds: 0, sampleSeconds: 0 }
const END = '<br/><div><i>Exported from Pellucrane</i></div>'
const sheetLine = (inner: string) => `<div><font face="Menlo">${inner}</font></div>`

const linesOf = (recording: object, words: object) =>
  buildNoteHtml({ ...bare, ...recording }, { ...whole, segments: [], ...words }).html.split('\n')

test.each([
  [{}, {}, []],
  [
    { recordedAt: new Date(2026, 9, 3, 16, 5).toISOString(), durationSeconds: 75.9, contentStyle: 'Sung' },
    { isPartial: true, sampleStartSeconds: 30, sampleSeconds: 60 },
    ['<div><i>Oct 3, 2026, 4:05 PM · 1:15 · Sung · Sample 00:30–01:30</i></div><br/>'],
  ],
  [{ recordedAt: 'some day', durationSeconds: 3600 }, {}, ['<div><i>60:00</i></div><br/>']],
])('of %j and %j a note tells what is known', (recording, words, facts) => {
  expect(linesOf(recording, words)).toEqual(['<h1>Quay</h1>', ...facts, END])
})

test.each([
  [' "A" & <b> \'s ', 'Old', "&quot;A&quot; &amp; &lt;b&gt; 's"],
  [' ', ' Old ', 'Old'],
  [null, '', 'Untitled sketch'],
])('the title %j, else %j, is shown as %j', (title, originalTitle, shown) => {
  expect(linesOf({ title, originalTitle }, {})[0]).toBe(`<h1>${shown}</h1>`)
})

test('styles stay on their words when the blanks before them go', () => {
  // Marks count from the untrimmed text: two blanks go, so 2–5 becomes 0–3.
  const segments = [
    { t: 0, text: ' \tLow tide  now ', marks: [{ start: 2, end: 5, style: 'bold' }] },
    { t: 1, text: '  ' },
  ]
  expect(linesOf({}, { segments })).toEqual(['<h1>Quay</h1>', '<div><b>Low</b> tide  now</div>', END])
})

test('one line with chords makes a sheet of the note, where every blank that places a chord is held', () => {
  // Chords are bold unless marked: 5–6 is the G, hence regular. The blank words under them give no
  // line.
  const segments = [
    { t: 0, text: ' ', chords: ' Am  G ', chordMarks: [{ start: 5, end: 6, style: 'regular' }] },
    { t: 1, text: ' out to  sea ', marks: [{ start: 1, end: 4, style: 'italic' }] },
    { t: 2, text: '' },
  ]
  expect(linesOf({}, { segments })).toEqual([
    '<h1>Quay</h1>',
    sheetLine('<b>&nbsp;Am&nbsp;&nbsp;</b>G'),
    sheetLine('&nbsp;<i>out</i> to&nbsp;&nbsp;sea'),
    END,
  ])
})

test('verses stay apart, and chords that stand there as plain words stay over their syllables', () => {
  // Cuts off the heading and the closing line.
  const linesFor = (...lines: string[]) =>
    linesOf({}, { segments: lines.map((text) => ({ t: 0, text })) }).slice(1, -1)
  expect(linesFor('', 'Low tide', ' ', 'and  home', '')).toEqual([
    '<div>Low tide</div>',
    '<div><br></div>',
    '<div>and  home</div>',
  ])
  // Three blanks inside one line turn all of them into a sheet; the two in "and  home" above
  // don't.
  expect(linesFor('G   C', 'Low tide', '', ' and home')).toEqual([
    sheetLine('G&nbsp;&nbsp;&nbsp;C'),
    sheetLine('Low tide'),
    '<div><br></div>',
    sheetLine('&nbsp;and home'),
  ])
  expect(linesFor('   G\tAm')).toEqual([sheetLine(`${'&nbsp;'.repeat(3)}G${'&nbsp;'.repeat(4)}Am`)])
  // Blanks at the ends don't count as columns.
  expect(linesFor('   Low tide   ')).toEqual(['<div>Low tide</div>'])
})

test('a memo at work is its title and its words', () => {
  // The chords given here must not show up.
  const segments = [
    { t: 0, text: ' Ask <Ann> ', chords: 'Am' },
    { t: 1, text: ' ' },
  ]
  expect(buildPlainNoteHtml(bare, { segments })).toEqual({
    title: 'Quay',
    html: '<h1>Quay</h1>\n<div>Ask &lt;Ann&gt;</div>',
  })
})
