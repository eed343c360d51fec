/*
 * Checks the one line that tells where a note was written, by laying a few fields at a time over
 * an otherwise bare main view, and checks how long selections are cut.
 */
import { expect, test } from 'vitest'
import { bossNoteContext, bossNoteViewName, type TesterNoteScreen, trimSelection } from './bossNote.ts'

const LIST: TesterNoteScreen = {
  setup: null,
  view: bossNoteViewName('studio', 'music'),
  settingsTab: null,
  recording: null,
  help: null,
  selection: '',
}
const recording = { id: 'A', title: ' Night\n drive ' }
const setup = { index: 2, count: 6, title: 'Transcription Models' }

test.each<[Partial<TesterNoteScreen>, string]>([
  [{ help: 'notebook-track/record-a-take' }, '[app: Trelles; help: notebook-track/record-a-take]'],
  [{ view: bossNoteViewName('settings', 'music'), settingsTab: 'Backups' }, '[app: Settings, Backups tab]'],
  [
    { recording, selection: ' two\n words ' },
    '[app: Trelles; recording A "Night drive"; selected: "two words"]',
  ],
  [{ setup, recording }, '[app: setup step 2 of 6, Transcription Models]'],
  [{ view: '' }, ''],
])('%j is told as %s', (screen, context) => {
  expect(bossNoteContext({ ...LIST, ...screen })).toBe(context)
})

test('a long selection is cut to its first words', () => {
  expect(trimSelection('a'.repeat(200))).toBe('a'.repeat(200))
  // These are 198 + 1 + 101 = 300 characters, over the limit of 200. The cut goes back to the last
  // whole word, so 198 letters and the ellipsis remain.
  expect(trimSelection(`${'a'.repeat(198)} ${'b'.repeat(101)}`)).toBe(`${'a'.repeat(198)}…`)
})
