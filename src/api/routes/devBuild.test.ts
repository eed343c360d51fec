/*
 * Checks over HTTP how a note is filed and how a developer starts over as a new user. useNotes
 * gives a test its own copy of the note script, so that what was filed can be read back from a
 * temporary folder. The last test changes the environment after the server has started, which
 * works because the gate is asked when a call comes in.
 */
import { copyFileSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { openServerIndex, startTestServer } from '../../../test/apiServer.ts'
import { makeMemoLibrary } from '../../../test/memoLibrary.ts'
import { stopClock } from '../../../test/stoppedClock.ts'
import { storeSungTake } from '../../../test/sungTake.ts'
import { TESTER_MARKER_PATH } from '../../app/gates.ts'
import { getTranscript } from '../../database/transcripts.ts'
import { setHelpEditMode } from '../../dev/helpEdits.ts'
import { WORKBENCH_MODELS_DIR } from '../../filesystem/paths.ts'
import { repoRoot } from '../../filesystem/repoRoot.ts'
import { makeTempFolder, removeFolder } from '../../filesystem/tempFolder.ts'

// The mark of a tester's Mac lies in the user's own home folder, whose place is fixed when the gates are loaded.
vi.hoisted(() => {
  // vi.hoisted runs before the imports, so the gates already see the changed home when they load.
  process.env.HOME = process.env.PELLUCRANE_HOME
})

afterEach(() => void vi.unstubAllEnvs())

const NOTE = '/api/dev/boss-note'
const RESET = '/api/dev/reset-first-use'

/** The makers' own script, in a checkout of its own. */
function useNotes() {
  const checkout = makeTempFolder('pellucrane-notes-')
  onTestFinished(() => removeFolder(checkout))
  const script = join(checkout, 'scripts', 'qd')
  mkdirSync(join(checkout, 'scripts'))
  // The script files its notes in the checkout it lies in, so this copy keeps them in the
  // temporary folder where read looks.
  copyFileSync(join(repoRoot(new URL('../server.ts', import.meta.url).href), 'scripts', 'qd'), script)
  vi.stubEnv('PELLUCRANE_QD_SCRIPT', script)
  return {
    script,
    read: () => readFileSync(join(checkout, 'notes', 'developers.txt'), 'utf8').split('\n'),
  }
}

test('a note reaches the makers as one line, whatever was typed', async () => {
  stopClock()
  const notes = useNotes()
  const { send } = await startTestServer({ recordings: [] })
  // The note starts like an option and holds a shell substitution, quotes, an emoji and blank
  // lines. All of it has to arrive as plain text, with the line breaks between the parts turned
  // into " / ".
  const text = '--help\n\n  $(date) "über" \r\n🎸 '
  const line = '--help / $(date) "über" / 🎸 [Settings]'
  expect(await send('POST', NOTE, { text, context: ' [Settings]\n' })).toEqual({
    status: 200,
    body: { ok: true, line },
  })
  // 4000 characters just fit. The same text with the context "[x]" makes a longer line and gets
  // the 413 below.
  const longest = 'x'.repeat(4000)
  expect((await send('POST', NOTE, { text: longest })).status).toBe(200)
  // Two notes, each ending in a line break, split into three parts, the last of them empty.
  expect(notes.read()).toEqual([
    expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d Ottavel \(app\): --help/),
    expect.stringContaining(longest),
    '',
  ])
  expect(notes.read()[0]?.endsWith(line)).toBe(true)

  expect(await send('POST', NOTE, { text: longest, context: '[x]' })).toEqual({
    status: 413,
    body: { error: 'The note is too long' },
  })
  // A context alone doesn't make a note.
  expect(await send('POST', NOTE, { text: ' \n ', context: '[Settings]' })).toEqual({
    status: 400,
    body: { error: 'The note is empty' },
  })
  expect(notes.read()).toHaveLength(3)
})

test('whoever typed a note is told why it was not filed', async () => {
  const { script } = useNotes()
  // Python's sys.exit with a string prints it to stderr and ends with status 1; the answer carries
  // that message trimmed.
  writeFileSync(script, 'import sys\nsys.exit("  The inbox is gone.\\n")')
  const { send } = await startTestServer({ recordings: [] })
  expect(await send('POST', NOTE, { text: 'Hello' })).toEqual({
    status: 500,
    body: { error: 'The inbox is gone.' },
  })
})

test('a developer begins as a new user again, and keeps the models if they say so', async () => {
  await makeMemoLibrary(['verse'])
  const { send } = await startTestServer()
  const index = openServerIndex()
  storeSungTake(index, 'verse', ['Down by the river'])
  const models = readdirSync(WORKBENCH_MODELS_DIR)
  expect(models).not.toEqual([])
  expect(await send('POST', RESET, { keepModels: true })).toMatchObject({
    status: 200,
    body: { ok: true, modelsRemoved: [] },
  })
  expect(getTranscript(index, 'verse')).toBeNull()
  expect(readdirSync(WORKBENCH_MODELS_DIR)).toEqual(models)
  // The string 'true' doesn't count as true, so this time the models go.
  expect((await send('POST', RESET, { keepModels: 'true' })).body).toMatchObject({ modelsRemoved: models })
})

test('a packaged app has none of it, not even on a marked Mac', async () => {
  const { send } = await startTestServer({ recordings: [] })
  vi.stubEnv('PELLUCRANE_PACKAGED', '1')
  writeFileSync(TESTER_MARKER_PATH, '')
  setHelpEditMode(true)
  // This 200 shows that the mark and the edit mode do work here, so the 404s below come from the
  // developers' gate.
  expect((await send('GET', '/api/dev/setup-words')).status).toBe(200)
  const nothing = { status: 404, body: { error: 'Not found' } }
  expect(await send('POST', NOTE, { text: 'Hello' })).toEqual(nothing)
  expect(await send('POST', RESET)).toEqual(nothing)
})
