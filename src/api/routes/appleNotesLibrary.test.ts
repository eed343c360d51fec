/*
 * Follows notes from a pretended Notes app through a sync into the index, and on through listing,
 * editing, linking and retitling over HTTP. `useServerWithNotes` sets the scene: a library of two
 * notes, one recording and a first sync already done. What Notes holds and what the index holds
 * can then drift apart, since `hold` changes only the former until the next sync. Several tests
 * depend on that difference.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { recordingOf, startTestServer, type TestServerOptions } from '../../../test/apiServer.ts'
import { LYRIC_NOTE } from '../../../test/lyricNote.ts'
import { useNotes, writtenNote } from '../../../test/notesApp.ts'
import { writeSettings } from '../../settings/settings.ts'
import type { ApiAppleNote } from '../../shared/appleNote.ts'
import { setLocalTitleBackend, unloadLocalTitleModel } from '../../title/askTitleModel.ts'
import { inProcessTitleBackend } from '../../title/inProcessTitleBackend.ts'

const ID = 'x-coredata://5C2D/ICNote/p1'
/**
 * The id contains slashes and a colon. Encoded, it stays a single segment, which is all that a
 * name in a route's path stands for.
 */
const SONG_PATH = `/api/apple-notes/${encodeURIComponent(ID)}`

/**
 * A function, so that each test gets a library of its own: one note that is a lyric and one that
 * plainly isn't.
 */
const library = () => [
  {
    name: 'iCloud',
    folders: [
      { name: 'Lyrics', notes: [writtenNote(ID, LYRIC_NOTE)] },
      { name: 'Home', notes: [writtenNote('list', 'Shopping\nmilk\neggs')] },
    ],
  },
]

/** A server whose library has the notes of a Mac. */
async function useServerWithNotes(options: TestServerOptions = {}) {
  const mac = useNotes(library())
  const server = await startTestServer({ recordings: [recordingOf('take')], ...options })
  writeSettings({ appleNotesSyncEnabled: true })
  const sync = await server.send('POST', '/api/apple-notes/sync')
  // Puts the status beside the fields of the body, so that one `toMatchObject` can check both and
  // `note` can be read directly.
  const note = async (method: string, path = '', body?: unknown) => {
    const reply = await server.send(method, SONG_PATH + path, body)
    return { status: reply.status, ...(reply.body as { note: ApiAppleNote; error?: string }) }
  }
  const list = async (query = '') => {
    const { body } = await server.send('GET', `/api/apple-notes${query}`)
    return (body as { notes: ApiAppleNote[] }).notes.map(({ title }) => title)
  }
  return { ...server, ...mac, sync, note, list }
}

// A title backend set by one test would otherwise answer in the next.
afterEach(() => setLocalTitleBackend(null))

test('a sync lists the notes with their verdicts and has the watcher look for new audio', async () => {
  const woken: string[] = []
  const { sync, send, list, note, refuse, hold, state } = await useServerWithNotes({
    wakeWatcher: (reason) => void woken.push(reason),
  })
  expect(sync).toMatchObject({ status: 200, body: { ok: true, notesSeen: 2, skipped: false } })
  expect(woken).toEqual(['apple_notes_sync'])
  expect(await list()).toEqual(['Lantern on the River', 'Shopping'])
  expect(await list('?lyrics=1')).toEqual(['Lantern on the River'])
  // A folder is named together with its account, as 'iCloud / Home'.
  expect(await list(`?folder=${encodeURIComponent('iCloud / Home')}`)).toEqual(['Shopping'])
  // The title lacks these words, so the search has to look beyond it.
  expect(await list('?search=the%20WATER')).toEqual(['Lantern on the River'])
  // `toEqual` wants the whole note, so a field added to the answer has to be added here too. The
  // snippet is the text with its line breaks turned into spaces, cut at 160 characters.
  expect((await note('GET')).note).toEqual({
    id: ID,
    title: 'Lantern on the River',
    bodyText: LYRIC_NOTE,
    bodyMarks: null,
    bodyChords: null,
    bodyChordMarks: null,
    folder: 'iCloud / Lyrics',
    createdAt: '2026-01-02T10:00:00.000Z',
    modifiedAt: '2026-02-03T10:00:00.000Z',
    syncedAt: expect.any(String),
    snippet: LYRIC_NOTE.replaceAll(/\n+/g, ' ').slice(0, 160),
    lyricVerdict: 'lyrics',
    lyricScore: expect.any(Number),
    lyricOverride: null,
    lyricModelVerdict: null,
    lyrics: 'lyrics',
    triage: null,
    derivedFrom: null,
    machineTitle: null,
    titleUserEdited: false,
    links: [],
  })
  expect(await send('GET', '/api/apple-notes/folders')).toMatchObject({
    body: { folders: ['iCloud / Lyrics', 'iCloud / Home'] },
  })
  expect(await note('POST', '/show')).toMatchObject({ status: 200, shown: true })
  expect(readFileSync(join(state, 'notes.shown'), 'utf8')).toBe(ID)
  // Notes is emptied without a sync. The index still knows the note, so this 404 comes from Notes
  // itself and has another text than that of an unknown note.
  hold([])
  expect(await note('POST', '/show')).toMatchObject({ status: 404, error: 'Note not found in Apple Notes' })

  refuse('osascript', 'Not authorized to send Apple events to Notes. (-1743)')
  const error = expect.stringContaining('Pellucrane needs permission to control Notes.')
  // The same refusal is told in two ways: the folders answer 403 with a code for the page to
  // branch on, the sync 500 with `ok` false.
  expect(await send('GET', '/api/apple-notes/folders')).toEqual({
    status: 403,
    body: { error, code: 'not_authorized' },
  })
  expect(await send('POST', '/api/apple-notes/sync')).toMatchObject({
    status: 500,
    body: { ok: false, error },
  })
  // The refusal hasn't been lifted, so the 200 shows that a sync switched off ends before it asks
  // Notes.
  writeSettings({ appleNotesSyncEnabled: false })
  expect(await send('POST', '/api/apple-notes/sync')).toMatchObject({
    status: 200,
    body: { skipped: true, reason: 'sync_disabled' },
  })
})

test("an edit goes into the app's own version, which stands in the note's place; the note stays", async () => {
  const { note, list, send } = await useServerWithNotes()
  const words = 'Lantern\nI left a lamp'
  // One entry for each line: nothing for 'Lantern', and 0 to 6 in the second line, which spans 'I
  // left'.
  const marks = [null, [{ start: 0, end: 6, style: 'bold' }]]
  // No title is sent, so the version takes its first line, 'Lantern', as its title.
  const first = await note('POST', '/edit', { bodyText: words, bodyMarks: marks })
  expect(first).toMatchObject({
    status: 200,
    note: {
      title: 'Lantern',
      bodyText: words,
      bodyMarks: marks,
      createdAt: '2026-01-02T10:00:00.000Z',
      derivedFrom: { id: ID, title: 'Lantern on the River' },
      lyrics: 'lyrics',
    },
  })
  // The edit is addressed to the original note again but reaches the version made before, so a
  // second edit doesn't make a second version.
  expect((await note('POST', '/edit', { title: 'Lamp' })).note.id).toBe(first.note.id)
  expect(await list()).toEqual(['Lamp', 'Shopping'])
  // The original is hidden by its version, not gone: this query lists both.
  expect(await list('?superseded=1')).toEqual(['Lamp', 'Lantern on the River', 'Shopping'])
  expect((await note('GET')).note.bodyText).toBe(LYRIC_NOTE)
  // What Notes can show is the note itself.
  const version = `/api/apple-notes/${encodeURIComponent(first.note.id)}`
  expect(await send('POST', `${version}/show`)).toMatchObject({ status: 200 })
})

test('links, verdicts and triage are the user’s to make', async () => {
  const { note, list, send } = await useServerWithNotes()
  // The spaces around the id are trimmed before the link is stored, as the next line expects.
  const take = { targetKind: 'recording', targetId: ' take ' }
  const linked = [{ targetKind: 'recording', targetId: 'take', origin: 'user', score: null }]
  expect((await note('POST', '/links', take)).note.links).toEqual(linked)
  const ofTake = async () => (await send('GET', '/api/recordings/take/apple-notes')).body
  expect(await ofTake()).toMatchObject({ notes: [{ id: ID, links: linked }] })
  // The text is filed under the id of the take and begins with the note's title.
  const texts = async () => (await send('GET', '/api/apple-notes/linked-text')).body
  expect(await texts()).toEqual({ texts: { take: `Lantern on the River\n${LYRIC_NOTE}` } })
  // A link is removed by naming the same target again. Both views of the take have to lose it.
  expect((await note('DELETE', '/links', take)).note.links).toEqual([])
  expect([await ofTake(), await texts()]).toEqual([{ notes: [] }, { texts: {} }])

  // The user's word beats the verdict of the sync; null takes it back, and the verdict counts
  // again.
  expect((await note('POST', '/lyrics', { override: 'not' })).note.lyrics).toBe('not')
  expect((await note('POST', '/lyrics', { override: null })).note.lyrics).toBe('lyrics')
  expect((await note('POST', '/triage', { triage: 'trash' })).note.triage).toBe('trash')
  // Trash only hides a note from the plain list; with `trashed=1` it's there again.
  expect(await list()).toEqual(['Shopping'])
  expect(await list('?trashed=1')).toHaveLength(2)
})

test('a take whose words are saved, cleared or brought back is compared with the notes again', async () => {
  const { send } = await useServerWithNotes()
  // Each line of the note becomes a segment, so the take has the very words of the note and has to
  // match it.
  const segments = LYRIC_NOTE.split('\n').map((text, at) => ({ t: at * 4, text }))
  const save = (body: unknown) => send('PUT', '/api/recordings/take/transcript', body)
  const linked = async () =>
    ((await send('GET', '/api/recordings/take/apple-notes')).body as { notes: ApiAppleNote[] }).notes.length
  await save({ segments })
  // The comparison may end after the save has been answered, so the link is polled for. Saving no
  // words takes it away again, and restoring the saved text brings it back.
  await expect.poll(linked).toBe(1)
  await save({ segments: [] })
  await expect.poll(linked).toBe(0)
  expect(await send('POST', '/api/recordings/take/saved-texts/1/restore')).toMatchObject({ status: 200 })
  await expect.poll(linked).toBe(1)
})

test('a new title is written into the app’s version, unless the user typed one meanwhile', async () => {
  const { note, hold, send } = await useServerWithNotes()
  // No backend has been set at this point, and a request for a title is turned down with 409.
  expect(await note('POST', '/retitle')).toMatchObject({ status: 409 })
  // Called while the backend is making a title. It does nothing until the test puts an edit in its
  // place.
  let meanwhile = async () => {}
  const asked: string[] = []
  const title = 'Coming Home'
  setLocalTitleBackend({
    ...inProcessTitleBackend,
    title: async ({ userPrompt }) => {
      // The prompts are kept to show that the present title isn't given to the model, which might
      // only repeat it.
      asked.push(userPrompt)
      await meanwhile()
      return {
        title: ` ${title} `,
        category: null,
        provider: 'local',
        model: 'made-up',
        latencyMs: 1,
        inputTokens: 1,
        outputTokens: 1,
        estimatedCostUsd: 0,
        rawResponse: '',
      }
    },
  })
  const machine = { title, machineTitle: title, titleUserEdited: false }
  // The backend answers with spaces around the title, which have to be gone here. The same title a
  // second time changes nothing.
  expect(await note('POST', '/retitle')).toMatchObject({ status: 200, title, changed: true, note: machine })
  expect(asked[0]).not.toContain('Lantern on the River')
  expect(await note('POST', '/retitle')).toMatchObject({ changed: false, note: machine })
  // The user's edit now lands between question and answer. The reply still tells the title that
  // was made, but the note keeps 'Mine' and `changed` is false.
  meanwhile = async () => void (await note('POST', '/edit', { title: 'Mine' }))
  expect(await note('POST', '/retitle')).toMatchObject({ title, changed: false, note: { title: 'Mine' } })
  // The folder stays but its note is gone, and this time a sync carries that into the index. Hence
  // 'Note not found', without mention of Apple Notes.
  hold([{ name: 'iCloud', folders: [{ name: 'Lyrics' }] }])
  await send('POST', '/api/apple-notes/sync')
  expect(await note('POST', '/retitle')).toMatchObject({ status: 404, error: 'Note not found' })
  await unloadLocalTitleModel()
})

// The 400s come although the note is missing too, so the fields are checked before the note is
// looked up. The valid bodies then reach the 404. An `override` left out is refused while null is
// valid, and an empty `bodyText` is valid as well.
test.each([
  ['lyrics', {}, 400, 'override must be "lyrics", "not" or null'],
  ['triage', { triage: 'later' }, 400, 'triage must be "keep", "hold", "trash" or null'],
  ['edit', { title: 3 }, 400, 'Send a title, a bodyText, or both, as strings'],
  ['edit', { title: null }, 400, 'Send a title, a bodyText, or both, as strings'],
  [
    'links',
    { targetKind: 'recording', targetId: ' ' },
    400,
    'targetKind (recording|group) and targetId are required',
  ],
  ['lyrics', { override: null }, 404, 'Note not found'],
  ['triage', { triage: null }, 404, 'Note not found'],
  ['edit', { bodyText: '' }, 404, 'Note not found'],
  ['links', { targetKind: 'group', targetId: 'g' }, 404, 'Note not found'],
  ['retitle', {}, 404, 'Note not found'],
])('%s of a missing note with %j answers %i', async (route, body, status, error) => {
  const { send } = await startTestServer({ recordings: [] })
  expect(await send('POST', `/api/apple-notes/none/${route}`, body)).toEqual({ status, body: { error } })
})
