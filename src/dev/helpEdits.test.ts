/*
 * Checks what becomes of a tester's edited help when the app's build changes. A test gets a copy
 * for one build, edits it, then asks for the copy of another build, which makes the edits move
 * over. It then looks at the new copy, the earlier one kept under its build's name, and the report
 * in `carried.json`. State passes from call to call through the files in `dir`, so the order of
 * the calls is what each test is about.
 */
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { bundledHelpWordsPath, readHelpWords } from '../help/bundledHelp.ts'
import type { HelpWords } from '../shared/helpWords.ts'
import { helpEditsCopy } from './helpEdits.ts'
import { writeHelpText } from './helpWords.ts'

let folder: string
let dir: string

beforeEach(() => {
  folder = makeTempFolder('pellucrane-help-edits-')
  // Just a path: the first request for a copy finds no such folder.
  dir = join(folder, 'help-edits')
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => removeFolder(folder)
})

const SHIPPED: HelpWords = {
  pages: { notebook: { title: 'Notebook', intro: '' } },
  sections: { list: { heading: 'List' }, track: { heading: 'Track' }, keys: { heading: 'Keys' } },
}

/** Answers the copy of a build that ships these headings; null drops a section. */
function copyOf(base: string, headings: Record<string, string | null> = {}) {
  const words = structuredClone(SHIPPED)
  for (const [id, heading] of Object.entries(headings)) {
    if (heading === null) delete words.sections[id]
    else words.sections[id] = { heading }
  }
  // Each build overwrites this same file, so an earlier build's words can't be looked up here. It
  // lies outside `dir`, whose own `shipped.json` holds digests instead of words.
  const shippedFile = join(folder, 'shipped.json')
  replaceJsonFile(shippedFile, words)
  return helpEditsCopy({ dir, shippedFile, base })
}

const read = (name: string) => readJsonFile(join(dir, name))
const headingsIn = (name = 'help.json') =>
  Object.values(readHelpWords(join(dir, name)).sections).map(({ heading }) => heading)
const edit = (copy: string, id: string, heading: string) =>
  writeHelpText(`sections/${id}/heading`, heading, copy)

test('the first copy is the shipped help, byte for byte', () => {
  const copy = helpEditsCopy({ dir, base: '1.0.0+abc' })
  // Without `shippedFile` the copy is made from the bundled help.
  expect(readFileSync(copy).equals(readFileSync(bundledHelpWordsPath()))).toBe(true)
  expect(readdirSync(dir)).toEqual(['base.json', 'help.json', 'shipped.json'])
  expect(read('base.json')).toEqual({ base: '1.0.0+abc' })
  const { units } = read('shipped.json') as { units: Record<string, string> }
  // Pages and sections are the units, so this number has to follow when the bundled help gains or
  // loses one.
  expect(Object.keys(units)).toHaveLength(25)
  expect(units['pages/notebook']).toMatch(/^[0-9a-f]{64}$/)
})

test('a newer build takes over what was edited, and shows its own words where nothing was', () => {
  const old = copyOf('1.0.0+abc')
  writeHelpText('pages/notebook/title', 'Edited', old)
  for (const id of ['list', 'track', 'keys']) edit(old, id, `${id}, edited`)
  // The same build gets the same copy again. Typing the shipped heading back makes 'track'
  // unedited, which is why it shows 'New track' later.
  edit(copyOf('1.0.0+abc'), 'track', 'Track')
  copyOf('1.1.0+def', { list: 'New list', track: 'New track', keys: null })

  expect(readHelpWords(join(dir, 'help.json')).pages.notebook?.title).toBe('Edited')
  // The edit of 'list' stands although the build has a new heading for it. 'keys' is gone with its
  // section, and its edit remains in the earlier copy.
  expect(headingsIn()).toEqual(['list, edited', 'New track'])
  expect(headingsIn('help.1.0.0+abc.json')).toEqual(['list, edited', 'Track', 'keys, edited'])
  // The page is carried because both builds ship the same words for it. 'list' is flagged since
  // its shipped heading changed, 'keys' since it has no place any more, and 'track' is in neither
  // list, being no edit.
  expect(read('carried.json')).toEqual({
    from: '1.0.0+abc',
    to: '1.1.0+def',
    carried: ['pages/notebook'],
    flagged: [
      {
        unit: 'sections/list',
        reason: 'changed',
        edited: { heading: 'list, edited' },
        shippedNow: { heading: 'New list' },
      },
      { unit: 'sections/keys', reason: 'removed', edited: { heading: 'keys, edited' }, shippedNow: null },
    ],
  })
})

test('edits stay edits over several builds, and no earlier copy is written over', () => {
  // The slash can't stand in a file name, so this build's copy is kept as `help.1_0.json`.
  edit(copyOf('1/0'), 'keys', 'First')
  copyOf('2.0', { keys: null })
  // Back to the first build, whose name is already taken by a kept copy. The next change therefore
  // has to write `help.1_0.2.json`.
  edit(copyOf('1/0'), 'list', 'Second')
  copyOf('2.0', { keys: null })
  expect(headingsIn()).toEqual(['Second', 'Track'])
  expect(headingsIn('help.1_0.json')).toEqual(['List', 'Track', 'First'])
  // 'First' isn't here: the copy for 2.0 had no such section, so the return to '1/0' brought the
  // shipped 'Keys'.
  expect(headingsIn('help.1_0.2.json')).toEqual(['Second', 'Track', 'Keys'])
})

test.each([
  ['whose build is unknown', (): void => rmSync(join(dir, 'base.json')), null, 'unknown', 'unknown_build'],
  [
    'of a build that left no record',
    (): void => rmSync(join(dir, 'shipped.json')),
    '1.0',
    '1.0',
    'unknown_build',
  ],
  ['that was damaged', (): void => writeFileSync(join(dir, 'help.json'), '{"pag'), '1.0', '1.0', 'JSON'],
])('a copy %s is kept whole, and the log tells', (_what, damage, from, name, why) => {
  edit(copyOf('1.0'), 'list', 'Edited')
  damage()
  // Read after the damage, so that the kept file is compared with the broken text as well.
  const left = readFileSync(join(dir, 'help.json'), 'utf8')
  const log = vi.spyOn(process.stdout, 'write')
  copyOf('2.0')
  const lines = log.mock.calls.join()
  // Restored before the checks, so that a failing one leaves no spy behind.
  log.mockRestore()
  expect(lines).toMatch(new RegExp(`"why":"[^\\n]*${why}.*help_edits.not_carried`))
  // Without a readable copy and its record, edits can't be told from shipped words, so the new
  // copy starts as shipped.
  expect(headingsIn()).toEqual(['List', 'Track', 'Keys'])
  expect(readFileSync(join(dir, `help.${name}.json`), 'utf8')).toBe(left)
  expect(read('carried.json')).toEqual({ from, to: '2.0', carried: [], flagged: [] })
})

test('after a crash before the build was noted, the next request finishes the change of build', () => {
  edit(copyOf('1.0'), 'list', 'Edited')
  // The notes of build 1.0, put back below once the copy is already that of 2.0: the state that a
  // crash between the two writes leaves.
  const [base, shipped] = ['base.json', 'shipped.json'].map((name) => readFileSync(join(dir, name)))
  copyOf('2.0', { track: 'New track' })
  writeFileSync(join(dir, 'base.json'), base ?? '')
  writeFileSync(join(dir, 'shipped.json'), shipped ?? '')
  copyOf('2.0', { track: 'New track' })
  // By the old digests 'New track' looks like an edit, but `planCarry` passes over a part that
  // equals what the build ships now.
  expect(headingsIn()).toEqual(['Edited', 'New track', 'Keys'])
  expect(existsSync(join(dir, 'help.1.0.json'))).toBe(true)
})
