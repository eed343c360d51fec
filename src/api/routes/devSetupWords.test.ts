/*
 * Checks how a tester rewrites the words of setup: the edits go to a copy, the shipped file stays
 * as it was, and unsaved typing is kept as a draft. Each test begins with startOnTestersMac, which
 * marks the Mac and switches the edit mode on; without both, a packaged app wouldn't offer these
 * calls. The tests then compare answers with the files themselves.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { startTestServer } from '../../../test/apiServer.ts'
import { TESTER_MARKER_PATH } from '../../app/gates.ts'
import { setHelpEditMode } from '../../dev/helpEdits.ts'
import { setupEditsCopy } from '../../dev/setupEdits.ts'
import { readSetupWords } from '../../dev/setupWords.ts'
import { sourceWordsPath } from '../../filesystem/wordFiles.ts'

// The mark of a tester's Mac lies in the user's own home folder, whose place is fixed when the gates are loaded.
vi.hoisted(() => {
  // Hoisted above the imports, since a later change of HOME would leave the gates looking in the
  // real home folder.
  process.env.HOME = process.env.PELLUCRANE_HOME
})

beforeEach(() => {
  // Packaged, so that access comes from the tester's mark and not from the developer tools. Vitest
  // runs the returned function after the test.
  vi.stubEnv('PELLUCRANE_PACKAGED', '1')
  return () => vi.unstubAllEnvs()
})

async function startOnTestersMac() {
  const { send } = await startTestServer({ recordings: [] })
  writeFileSync(TESTER_MARKER_PATH, '')
  setHelpEditMode(true)
  return send
}

const DRAFT = '/api/dev/setup-draft'
const TIPS = { section: 'ready', key: 'tips' }
const ok = { status: 200, body: { ok: true } }

test('a tester edits the words in a copy, of which a save changes one line', async () => {
  const send = await startOnTestersMac()
  const shipped = readFileSync(sourceWordsPath('setup'), 'utf8')
  const sections = ['welcome', 'models', 'voiceMemos', 'notes', 'name', 'ready']
  const words = readSetupWords()
  expect(await send('GET', '/api/dev/setup-words')).toEqual({
    status: 200,
    body: { words, editable: sections },
  })
  // Curly and straight quotes, a backslash, a line separator, half an emoji and unclosed markup
  // all have to survive the way into the file and back.
  const text = 'Tips “…” \\ " \u2028 \ud83c\n\n- *One, 🎸\n- **Two </u>'
  expect(await send('POST', '/api/dev/setup-text', { ...TIPS, text })).toEqual(ok)
  const told = (await send('GET', '/api/dev/setup-words')).body as { words: typeof words }
  expect(told.words.sections.ready?.tips).toBe(text)

  const lines = readFileSync(setupEditsCopy(), 'utf8').split('\n')
  const before = shipped.split('\n')
  // Lines are compared by position, so an added or dropped line would shift those after it and
  // show up here as well.
  expect(lines.filter((line, at) => line !== before[at])).toEqual([expect.stringContaining('"tips": ')])
  expect(readFileSync(sourceWordsPath('setup'), 'utf8')).toBe(shipped)
})

test('words that setup could not show are refused, and nothing is written', async () => {
  const send = await startOnTestersMac()
  const before = readFileSync(setupEditsCopy(), 'utf8')
  const refused = (error: string) => ({ status: 400, body: { error } })
  const save = (body: object) => send('POST', '/api/dev/setup-text', body)
  expect(await save({ ...TIPS, text: ' ' })).toEqual(refused('It can’t be empty'))
  // TIPS has no text at all, which is refused earlier and in other words than a blank one.
  expect(await save(TIPS)).toEqual(refused('section, key and text must be strings'))
  expect(readFileSync(setupEditsCopy(), 'utf8')).toBe(before)
})

test('what was typed and not saved is kept until both parts are gone', async () => {
  const send = await startOnTestersMac()
  const query = `${DRAFT}?section=ready&key=tips`
  const nothing = { status: 200, body: { draft: null, setAside: null } }
  expect(await send('GET', query)).toEqual(nothing)
  // Half an emoji, a space and 63,998 letters make exactly 64,000 characters, the longest draft
  // that is taken. One more x below is too many.
  const draft = `\ud83c ${'x'.repeat(63_998)}`
  // A setAside that isn't a string is kept as null.
  expect(await send('POST', DRAFT, { ...TIPS, draft, setAside: 7 })).toEqual(ok)
  expect(await send('POST', DRAFT, { ...TIPS, draft: `${draft}x` })).toEqual({
    status: 400,
    body: { error: 'A draft can’t be longer than 64000 characters' },
  })
  // The refused draft has left the one before it in place.
  expect((await send('GET', query)).body).toEqual({ draft, setAside: null })
  expect(await send('POST', DRAFT, { ...TIPS, draft: null, setAside: 'put aside' })).toEqual(ok)
  expect((await send('GET', query)).body).toEqual({ draft: null, setAside: 'put aside' })
  // With neither part in the body both become null, and the answer is the same as before anything
  // was typed.
  expect(await send('POST', DRAFT, TIPS)).toEqual(ok)
  expect(await send('GET', query)).toEqual(nothing)

  // A query without section and key gets the empty answer too, not an error.
  expect(await send('GET', DRAFT)).toEqual(nothing)
  expect((await send('POST', DRAFT, { key: 'tips' })).body).toEqual({
    error: 'section and key must be strings',
  })
  expect((await send('POST', DRAFT, { section: 'show', key: 'heading', draft: 'x' })).body).toEqual({
    error: 'Setup’s show/heading has no drafts',
  })
})
