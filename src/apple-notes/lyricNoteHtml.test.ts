/*
 * Compares the HTML of a note to the last character: for plain working versions, for those with
 * chords and marks, and for a note made of a title and text. Each result opens with the title as a
 * heading, and a working version doesn't repeat it as its first line.
 */
import { expect, test } from 'vitest'
import { buildLyricNoteHtml, workingVersionHtml } from './lyricNoteHtml.ts'

const song = { title: 'Harbour', marks: null, chords: null }
const sheetLine = (inner: string) => `<div><font face="Menlo">${inner}</font></div>`

test.each([
  ['only its title', '\nharbour\r\n\r\n', ''],
  [
    'its title and lines',
    'HARBOUR\n\n  down  low\n \nand out\n\n',
    '<div>&nbsp;&nbsp;down&nbsp;&nbsp;low</div><div><br></div><div>and out</div>',
  ],
  ['the title it gets in Notes', 'Harbour   (mine)\nout', '<div>out</div>'],
  ['another first line', 'Capo 2\nHarbour', '<div>Capo 2</div><div>Harbour</div>'],
])('a working version that holds %s', (_what, bodyText, html) => {
  // The first line is dropped if it is the song's own title or the one given here, whatever its
  // case and the width of its spaces.
  expect(workingVersionHtml({ ...song, bodyText }, 'Harbour (mine)')).toBe(`<h1>Harbour (mine)</h1>${html}`)
})

test('chords make a sheet of the whole note, to the last of them', () => {
  // Chords and marks go by the line of the body, the title's included, so the E goes away with the
  // title. The F belongs to the empty last line and keeps it. Chords are bold unless marked:
  // character 5 is the G, which is set to regular.
  const version = {
    ...song,
    bodyText: 'Harbour\nout to sea \n\nand home\n',
    marks: [null, [{ start: 0, end: 3, style: 'italic' as const }], null, null, null],
    chords: {
      lines: ['E', ' Am  G ', null, null, 'F'],
      marks: [null, [{ start: 5, end: 6, style: 'regular' as const }], null, null, null],
    },
  }
  expect(workingVersionHtml(version, 'Rock & roll')).toBe(
    [
      '<h1>Rock &amp; roll</h1>',
      sheetLine('<b>&nbsp;Am&nbsp;&nbsp;</b>G'),
      sheetLine('<i>out</i> to sea'),
      '<div><br></div>',
      sheetLine('and home'),
      sheetLine('<b>F</b>'),
      '<div><br></div>',
    ].join(''),
  )
  // The blank line right under the title falls away, but the next one stays because it carries the
  // E.
  const intro = {
    ...song,
    bodyText: 'Harbour\n\n\nout',
    chords: { lines: [null, null, 'E', null], marks: null },
  }
  expect(workingVersionHtml(intro, 'Harbour')).toBe(
    `<h1>Harbour</h1>${sheetLine('<b>E</b>')}<div><br></div>${sheetLine('out')}`,
  )
  // The only chord stood over the title and went with it, so the rest is no sheet and has no font
  // of its own.
  const overTitle = { ...version, bodyText: 'Harbour\nout', chords: { lines: ['E', null], marks: null } }
  expect(workingVersionHtml(overTitle, 'Harbour')).toBe('<h1>Harbour</h1><div><i>out</i></div>')
})

test('a plain note keeps its spaces in pairs', () => {
  // A browser would collapse a run of plain spaces. Three become space, nbsp, space, and four end
  // with another nbsp.
  expect(buildLyricNoteHtml('"A" & B', 'a   b    c\n\n<end>')).toBe(
    '<h1>&quot;A&quot; &amp; B</h1><div>a &nbsp; b &nbsp; &nbsp;c</div><div><br></div><div>&lt;end&gt;</div>',
  )
  expect(buildLyricNoteHtml('A', '')).toBe('<h1>A</h1>')
})
